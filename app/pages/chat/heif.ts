/** Pictures as some phones take them; few browsers can draw them. */
export const isHeifImage = (address: string): boolean => /\.(heif|heic)($|\?)/i.test(address)
