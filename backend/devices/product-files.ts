import productIds from '../../art/data/product-ids.json' with { type: 'json' }
import propertyMapping from '../../art/data/product-property-mapping.json' with { type: 'json' }

/** Data files that the app fetches by name besides the REST interface. It carries a copy of each. */
export const productFiles: Record<string, unknown> = {
  'product-ids.json': productIds,
  'product-property-mapping.json': propertyMapping,
}
