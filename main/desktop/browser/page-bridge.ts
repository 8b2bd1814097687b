// Carries requests from the page to the service, and one reply or refusal back for each.
import { randomUUID } from "node:crypto";
import { table } from "../../../bridge/table.ts";
import type { Answer } from "../../runtime/dispatcher.ts";
import { callText } from "../../runtime/page-function.ts";
import { Emitter } from "../emitter.ts";
import type { BrowserPage } from "./browser-page.ts";
import { type BridgeRow, type Cover, installBridge, type PageCall, type PageSignal } from "./page-script.ts";

const rows: BridgeRow[] = Object.entries(table).flatMap(([group, methods]) =>
  Object.entries(methods).map(
    ([method, { channel, takes }]): BridgeRow => [group, method, channel, takes !== "nothing"],
  ),
);

export class PageBridge {
  readonly signals = new Emitter<{ signal: PageSignal; value: unknown }>();
  readonly #page: BrowserPage;
  readonly #origin: string;
  readonly #answer: (channel: string, payload: unknown) => Promise<Answer>;
  // Random names that page scripts cannot guess. The bridge deletes them before those scripts run or at its first call.
  readonly #sendName = `send-${randomUUID()}`;
  readonly #answerName = `answer-${randomUUID()}`;
  /** The script contexts that may send requests, by id, each with the function that receives its replies. */
  readonly #contexts = new Map<number, { answerFunction?: Promise<string | undefined> }>();
  #script: Promise<{ identifier: string }> | null = null;

  constructor(page: BrowserPage, origin: string, answer: (channel: string, payload: unknown) => Promise<Answer>) {
    this.#page = page;
    this.#origin = origin;
    this.#answer = answer;
  }

  /** Installs the bridge in every document that loads from now on. */
  install(cover: Cover | null): void {
    this.#page.on("Runtime.executionContextCreated", ({ context }) => {
      const { frameId, isDefault } = context.auxData as { frameId: string; isDefault: boolean };
      const isInterface = isDefault && frameId === this.#page.id && context.origin === this.#origin;
      if (isInterface) this.#contexts.set(context.id, {});
    });
    this.#page.on("Runtime.executionContextDestroyed", ({ executionContextId }) => {
      this.#contexts.delete(executionContextId);
    });
    this.#page.on("Runtime.executionContextsCleared", () => this.#contexts.clear());
    this.#page.on("Runtime.bindingCalled", ({ name, payload, executionContextId }) => {
      if (name === this.#sendName && this.#contexts.has(executionContextId))
        void this.#receive(JSON.parse(payload), executionContextId);
    });
    this.#page.holdDocuments(this.#page.send("Runtime.addBinding", { name: this.#sendName }));
    this.cover(cover);
  }

  /** Sets the transition page that covers documents loaded from now on. */
  cover(cover: Cover | null): void {
    const previous = this.#script;
    const source = callText(installBridge, this.#origin, this.#sendName, this.#answerName, rows, cover);
    this.#script = this.#page.send("Page.addScriptToEvaluateOnNewDocument", { source });
    this.#page.holdDocuments(this.#script);
    previous
      ?.then((script) => this.#page.sendAndForget("Page.removeScriptToEvaluateOnNewDocument", script))
      .catch(() => {});
  }

  async #receive(call: PageCall, context: number): Promise<void> {
    if (typeof call[0] === "string") return this.signals.emit({ signal: call[0], value: call[1] });
    const [id, channel, payload] = call;
    const answer = await this.#answer(String(channel), payload);
    const reply = "reply" in answer ? [answer.reply, null] : [null, answer.refusal];
    // The reply is dropped if the page has navigated or reloaded meanwhile.
    await this.#reply(context, [id, ...reply]).catch(() => {});
  }

  async #reply(contextId: number, args: unknown[]): Promise<void> {
    const context = this.#contexts.get(contextId);
    if (!context) return;
    context.answerFunction ??= this.#takeAnswerFunction(contextId);
    await this.#page.send("Runtime.callFunctionOn", {
      objectId: await context.answerFunction,
      functionDeclaration: "function (id, reply, refusal) { this(id, reply, refusal); }",
      arguments: args.map((value) => ({ value })),
      silent: true,
    });
  }

  async #takeAnswerFunction(contextId: number): Promise<string | undefined> {
    const name = JSON.stringify(this.#answerName);
    const { result } = await this.#page.send("Runtime.evaluate", {
      contextId,
      expression: `(() => { const answer = globalThis[${name}]; delete globalThis[${name}]; return answer; })()`,
    });
    return result.objectId;
  }
}
