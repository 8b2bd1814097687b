// A till of a history: a process that can be restarted or killed, and the user who works at it.
import type { DatabaseClient } from "../../main/database/client.ts";
import { type OtherTill, openOtherTill } from "../other-till.ts";
import type * as inTill from "./in-till.ts";

export class Till {
  readonly name: string;
  process: OtherTill;
  token = "";
  #signedInAtMs = Number.NEGATIVE_INFINITY;

  /** How far its clock is ahead. */
  readonly #clockErrorMs: number;

  constructor(name: string, process: OtherTill, clockErrorMs = 0) {
    this.name = name;
    this.#clockErrorMs = clockErrorMs;
    this.process = process;
  }

  request: OtherTill["request"] = (channel, ...payload) => this.process.request(channel, ...payload);

  get db(): DatabaseClient {
    return this.process.database;
  }

  get inside() {
    return this.process.module<typeof inTill>(new URL("./in-till.ts", import.meta.url));
  }

  setTime(at: Date): Promise<void> {
    return this.process.setTime(new Date(at.getTime() + this.#clockErrorMs));
  }

  /** A sign-in is itself a change, so the user signs in only when the last session may have timed out. */
  async attend(at: Date): Promise<void> {
    if (at.getTime() - this.#signedInAtMs < 10 * 60_000) return;
    this.token = await this.inside.signIn(this.name);
    this.#signedInAtMs = at.getTime();
  }

  async restart(end: "close" | "kill", at: Date): Promise<void> {
    await this.process[end]();
    this.process = await openOtherTill(this.process.dataDirectory);
    await this.setTime(at);
    this.#signedInAtMs = Number.NEGATIVE_INFINITY;
  }
}
