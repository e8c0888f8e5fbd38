import { LAMP_SELECTION, LAMP_PROPERTIES } from './device-store'

/**
 * Sends commands to a device with several lamps in the right order. The device applies a light command to the lamp that
 * is selected when the command arrives. So a light command waits for earlier lamp selections, and a lamp selection
 * waits for earlier light commands.
 */
export function createLampCommandQueue() {
  /** Running lamp selections and light commands, by device id. */
  const pendingSelections = new Map<string, Promise<unknown>>()
  const pendingCommands = new Map<string, Promise<unknown>>()

  return function sendInLampOrder<Reply>(
    deviceId: string,
    property: string,
    sendCommand: () => Promise<Reply>,
  ): Promise<Reply> {
    const isSelection = property === LAMP_SELECTION
    if (!isSelection && !LAMP_PROPERTIES.includes(property)) return sendCommand()
    const [sameKind, otherKind] = isSelection
      ? [pendingSelections, pendingCommands]
      : [pendingCommands, pendingSelections]
    const reply = otherKind.get(deviceId)?.then(sendCommand) ?? sendCommand()
    // A light command must not be sent if the selection of its lamp has failed. A lamp selection is sent even if
    // earlier light commands have failed.
    const pending = isSelection ? reply : Promise.allSettled([sameKind.get(deviceId), reply])
    const removeFinishedCommand = () => void (sameKind.get(deviceId) === pending && sameKind.delete(deviceId))
    sameKind.set(deviceId, pending)
    pending.then(removeFinishedCommand, removeFinishedCommand)
    return reply
  }
}
