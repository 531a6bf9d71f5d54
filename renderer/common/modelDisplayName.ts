/** Leaves out a vendor that stands before the model's name and again inside it. */
export function modelDisplayName(name: string): string {
  const colon = name.indexOf(': ')
  if (colon <= 0) return name
  const vendor = name.slice(0, colon).trim()
  const model = name.slice(colon + 2).trim()
  const repeats = model.toLowerCase().startsWith(vendor.toLowerCase())
  return repeats && /^(?:$|[\s_-])/.test(model.slice(vendor.length)) ? model : name
}
