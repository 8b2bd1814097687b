// A keyboard on the virtual display. The driver sends its keys to the page only; these reach the browser first.
import { once } from "node:events";
import { connect, type Socket } from "node:net";

/** Where the keys lie on a PC keyboard, whatever they write. */
const keyCodes = {
  Escape: 9,
  Alt: 64,
  Control: 37,
  Shift: 50,
  Enter: 36,
  Left: 113,
  F5: 71,
  F12: 96,
  H: 43,
  I: 31,
  N: 57,
  R: 27,
  X: 53,
};
export type Key = keyof typeof keyCodes;

/** Speaks the protocol of the display server, as far as its test extension needs it. */
export async function plugInKeyboard() {
  const server = connect(`/tmp/.X11-unix/X${process.env.DISPLAY?.slice(1)}`);
  server.write(new Uint8Array([0x6c, 0, 11, 0, 0, 0, 0, 0, 0, 0, 0, 0]));
  const greeting = await read(server, 8);
  await read(server, 4 * greeting.readUInt16LE(6));
  server.write(Buffer.from("\x62\0\x04\0\x05\0\0\0XTEST\0\0\0", "latin1"));
  const extension = (await read(server, 32)).readUInt8(9);

  function move(key: Key, event: number): void {
    const request = Buffer.alloc(36);
    request.set([extension, 2, 9, 0, event, keyCodes[key]]);
    server.write(request);
  }
  return {
    press(...keys: Key[]): void {
      for (const key of keys) move(key, 2);
      for (const key of keys.toReversed()) move(key, 3);
    },
    unplug: () => void server.destroy(),
  };
}

async function read(socket: Socket, length: number): Promise<Buffer> {
  for (;;) {
    const bytes = socket.read(length);
    if (bytes) return bytes;
    await once(socket, "readable");
  }
}
