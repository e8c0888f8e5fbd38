/** Devices to choose from; those of one name are told apart by the end of their ids. */
export function nameApart(devices: { id?: string; name?: string }[]): { id: string; name: string }[] {
  const names = devices.map(({ name }) => name || '未命名设备')
  return devices.map(({ id = '' }, index) => {
    const name = names[index]
    const isAlone = names.indexOf(name) === names.lastIndexOf(name)
    return { id, name: isAlone ? name : `${name} (${id.slice(-4)})` }
  })
}
