/** JSON files about products that the app fetches by name, besides the REST interface. */
export const productFiles: Record<string, unknown> = {
  'product-ids.json': {},
  'product-property-mapping.json': {},
}
