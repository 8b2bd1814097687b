// Talks to the browser over two private pipes: no port is open, and no other program can listen or speak.
import { type ChildProcess, spawn } from "node:child_process";
import { EventEmitter } from "node:events";
import type { Readable, Writable } from "node:stream";
import type { ProtocolMapping } from "devtools-protocol/types/protocol-mapping.js";
import { Emitter, type Stop } from "../emitter.ts";

type Commands = ProtocolMapping.Commands;
type Events = ProtocolMapping.Events;
type Parameters<M extends keyof Commands> = Commands[M]["paramsType"];
type Result<M extends keyof Commands> = Commands[M]["returnType"];
type Event<E extends keyof Events> = Events[E][0];

interface Waiting {
  method: string;
  session: string | undefined;
  resolve(result: never): void;
  reject(error: Error): void;
}
interface Received {
  id?: number;
  method?: string;
  params?: unknown;
  sessionId?: string;
  result?: never;
  error?: { message: string };
}

export class BrowserPipe {
  /** Emits the exit code when the browser process ends. */
  readonly ended = new Emitter<number>();
  #isOpen = true;
  #lastId = 0;
  #parts: Buffer[] = [];
  readonly #waiting = new Map<number, Waiting>();
  readonly #events = new EventEmitter().setMaxListeners(0);
  readonly #process: ChildProcess;
  readonly #toBrowser: Writable;

  constructor(file: string, environment: NodeJS.ProcessEnv, args: readonly string[]) {
    this.#process = spawn(file, ["--remote-debugging-pipe", ...args], {
      env: environment,
      stdio: ["ignore", "ignore", "ignore", "pipe", "pipe"],
    });
    this.#toBrowser = this.#process.stdio[3] as Writable;
    const fromBrowser = this.#process.stdio[4] as Readable;
    // The pipes break when the browser ends, which the `exit` event reports.
    this.#toBrowser.on("error", () => {});
    fromBrowser.on("error", () => {});
    fromBrowser.on("data", (piece: Buffer) => this.#receive(piece));
    // A page that closes never answers its pending commands.
    this.on("Target.detachedFromTarget", ({ sessionId }) => this.#giveUp("the page has closed", sessionId));
    this.#process.once("error", () => this.#end(-1));
    this.#process.once("exit", (code) => this.#end(code ?? -1));
  }

  isOpen(): boolean {
    return this.#isOpen;
  }

  /** Sends a command to a page if a session is given, otherwise to the browser. */
  send<M extends keyof Commands>(method: M, params?: Parameters<M>[0], session?: string): Promise<Result<M>> {
    return new Promise((resolve, reject) => {
      if (!this.#isOpen) return reject(new Error(`${method}: the browser has ended`));
      const id = ++this.#lastId;
      this.#waiting.set(id, { method, session, resolve, reject });
      this.#toBrowser.write(`${JSON.stringify({ id, method, params: params ?? {}, sessionId: session })}\0`);
    });
  }

  /** Sends without waiting for the answer. */
  sendAndForget<M extends keyof Commands>(method: M, params?: Parameters<M>[0], session?: string): void {
    this.send(method, params, session).catch(() => {});
  }

  on<E extends keyof Events & string>(event: E, listener: (params: Event<E>) => void, session = ""): Stop {
    const name = `${session} ${event}`;
    this.#events.on(name, listener);
    return () => void this.#events.off(name, listener);
  }

  kill(): void {
    this.#process.kill("SIGKILL");
  }

  // Messages end with a zero byte and arrive in chunks of any size.
  #receive(piece: Buffer): void {
    let start = 0;
    for (let end = piece.indexOf(0); end >= 0; end = piece.indexOf(0, start)) {
      this.#parts.push(piece.subarray(start, end));
      const message = Buffer.concat(this.#parts).toString("utf8");
      this.#parts = [];
      start = end + 1;
      this.#dispatch(JSON.parse(message));
    }
    if (start < piece.length) this.#parts.push(piece.subarray(start));
  }

  #dispatch({ id, method, params, sessionId, result, error }: Received): void {
    if (id === undefined) return void this.#events.emit(`${sessionId ?? ""} ${method}`, params);
    const waiting = this.#waiting.get(id);
    this.#waiting.delete(id);
    if (error) waiting?.reject(new Error(`${waiting.method}: ${error.message}`));
    else waiting?.resolve(result as never);
  }

  #end(code: number): void {
    if (!this.#isOpen) return;
    this.#isOpen = false;
    this.#giveUp("the browser has ended");
    this.ended.emit(code);
  }

  #giveUp(reason: string, onlySession?: string): void {
    for (const [id, { method, session, reject }] of this.#waiting) {
      if (onlySession && session !== onlySession) continue;
      this.#waiting.delete(id);
      reject(new Error(`${method}: ${reason}`));
    }
  }
}
