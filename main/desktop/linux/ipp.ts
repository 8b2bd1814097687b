// A minimal IPP client for the system's print service, over its local socket.

export type Value = string | number | boolean;
/**
 * Attributes by name. The values are a list even when there is only one, because an attribute may
 * repeat.
 */
export type Attributes = Map<string, Value[]>;
interface Group {
  tag: number;
  attributes: Attributes;
}
/**
 * The groups keep the order of the reply, and a tag may occur several times: a list of printers
 * has one group for each.
 */
export interface IppReply {
  status: number;
  groups: Group[];
}
export interface Attribute {
  tag: number;
  name: string;
  values: readonly (string | number)[];
}

export const operations = {
  printJob: 0x0002,
  cancelJob: 0x0008,
  getJobAttributes: 0x0009,
  getJobs: 0x000a,
  getPrinterAttributes: 0x000b,
  getDefault: 0x4001,
  getPrinters: 0x4002,
} as const;
export const groupTags = { operation: 1, job: 2, printer: 4 } as const;
const endOfAttributes = 3;
const integerTags = [0x21, 0x23];
const booleanTag = 0x22;
const resolutionTag = 0x32;
const perCentimetre = 4;
// Every caller has given up long before. A service that hangs must not collect open sockets.
const hungMs = 120_000;

/**
 * A refusal also arrives as a normal reply, so callers must check this even though the promise
 * resolved. A status of 0x406, for example, is a failure.
 */
export const isSuccess = ({ status }: IppReply): boolean => status < 0x100;

const attribute =
  (tag: number) =>
  (name: string, ...values: (string | number)[]): Attribute => ({ tag, name, values });
export const integer = attribute(0x21);
export const nameText = attribute(0x42);
export const keyword = attribute(0x44);
export const uri = attribute(0x45);
const charset = attribute(0x47);
const language = attribute(0x48);
export const mimeType = attribute(0x49);

/**
 * Builds the request in the fixed order of the protocol: header, operation attributes, job
 * attributes if there are any, end mark, document. The document has no length of its own and
 * simply runs to the end of the body.
 */
export function askPrintService(
  operation: number,
  path: string,
  attributes: readonly Attribute[],
  { jobAttributes = [], document }: { jobAttributes?: readonly Attribute[]; document?: Uint8Array } = {},
): Promise<IppReply> {
  const header = Buffer.from([1, 1, 0, 0, 0, 0, 0, 1]);
  // Bytes 2 and 3 hold the operation here, and the status in the reply.
  header.writeUInt16BE(operation, 2);
  // The protocol wants these two first and in this order, so they go before the caller's
  // attributes.
  const common = [charset("attributes-charset", "utf-8"), language("attributes-natural-language", "en")];
  const body = Buffer.concat([
    header,
    Buffer.from([groupTags.operation]),
    ...[...common, ...attributes].map(encode),
    ...(jobAttributes.length > 0 ? [Buffer.from([groupTags.job]), ...jobAttributes.map(encode)] : []),
    Buffer.from([endOfAttributes]),
    ...(document ? [document] : []),
  ]);
  return send(path, body);
}

async function send(path: string, body: Buffer): Promise<IppReply> {
  // Imported on first use, because loading the HTTP client would slow the start.
  const { request } = await import("node:http");
  const named = process.env.CUPS_SERVER;
  // Only an absolute path is taken from the variable. A host name there is ignored, and the usual
  // local socket is used.
  const socketPath = named?.startsWith("/") ? named : "/run/cups/cups.sock";
  const headers = { "content-type": "application/ipp", "content-length": body.length, host: "localhost" };
  return new Promise((resolve, reject) => {
    const signal = AbortSignal.timeout(hungMs);
    const sent = request({ socketPath, path, method: "POST", headers, signal }, (response) => {
      const pieces: Buffer[] = [];
      response.on("data", (piece) => pieces.push(piece));
      response.on("error", reject);
      response.on("end", () => {
        // This judges the HTTP exchange only; whether the operation itself succeeded is in the
        // decoded status.
        if (response.statusCode === 200) resolve(decode(Buffer.concat(pieces)));
        else reject(new Error(`The print service answered ${response.statusCode}`));
      });
    });
    sent.on("error", reject);
    sent.end(body);
  });
}

function encode({ tag, name, values }: Attribute): Buffer {
  // Additional values of an attribute have an empty name.
  return Buffer.concat(values.map((value, index) => encodeValue(tag, index === 0 ? name : "", value)));
}

function encodeValue(tag: number, name: string, value: string | number): Buffer {
  const content = typeof value === "string" ? Buffer.from(value) : Buffer.alloc(4);
  if (typeof value === "number") content.writeInt32BE(value);
  const head = Buffer.alloc(3);
  head[0] = tag;
  // The length counts bytes, not characters: "é" is one character but two bytes, and a wrong
  // length would shift everything after it.
  head.writeUInt16BE(Buffer.byteLength(name), 1);
  const length = Buffer.alloc(2);
  length.writeUInt16BE(content.length);
  return Buffer.concat([head, Buffer.from(name), length, content]);
}

function decode(bytes: Buffer): IppReply {
  const groups: Group[] = [];
  let values: Value[] = [];
  // The attributes begin after the eight bytes of the header.
  let position = 8;
  // Reads a two-byte length and the bytes that follow, and moves past both. With a length of 5 at
  // position 20, the position becomes 27 and bytes 22 to 26 are returned.
  const take = () => {
    const length = bytes.readUInt16BE(position);
    position += 2 + length;
    return bytes.subarray(position - length, position);
  };
  while (position < bytes.length) {
    const tag = bytes.readUInt8(position++);
    if (tag === endOfAttributes) break;
    // Low tags open a new group, to which the following attributes belong; they carry no name or
    // value to read.
    if (tag < 0x10) {
      groups.push({ tag, attributes: new Map() });
      continue;
    }
    const name = take().toString();
    // A value without a name belongs to the attribute before it.
    if (name) values = [];
    // `values` is the same array that the map already holds, so a later value without a name still
    // reaches its attribute.
    values.push(decodeValue(tag, take()));
    if (name) groups.at(-1)?.attributes.set(name, values);
  }
  return { status: bytes.readUInt16BE(2), groups };
}

/**
 * The tag decides how the bytes are read; what isn't a number, resolution or boolean becomes text.
 * A resolution of 118 per centimetre gives 299.72 per inch.
 */
function decodeValue(tag: number, content: Buffer): Value {
  if (integerTags.includes(tag)) return content.readInt32BE();
  // Of a resolution only the dots across the paper are kept, per inch.
  if (tag === resolutionTag) return content.readInt32BE() * (content[8] === perCentimetre ? 2.54 : 1);
  return tag === booleanTag ? content[0] === 1 : content.toString();
}
