import productIds from '../../art/data/product-ids.json' with { type: 'json' }
import propertyMapping from '../../art/data/product-property-mapping.json' with { type: 'json' }
import type { RouteModule } from '../core/routes'
import { PROBES } from '../core/site'

const FILES: Record<string, unknown> = {
  'product-ids.json': productIds,
  'product-property-mapping.json': propertyMapping,
}

/** Serves data files about products by their names. The app contains a copy of each. */
export const productFiles: RouteModule = ({ site }) => {
  for (const folder of PROBES.flatMap((probe) => [`${probe}/static/json`, `${probe}/config`])) {
    site.get<{ Params: { file: string } }>(`${folder}/:file`, ({ params }, reply) =>
      Object.hasOwn(FILES, params.file) ? FILES[params.file] : reply.code(404).send(),
    )
  }
}
