// A random history of tills that share one shop through the tests' cloud. The seed decides what happens.
import { Random } from "../../scripts/fill/filling.ts";
import { moduleKeys } from "../../shared/cloud/modules.ts";
import { startTestCloud, type TestCloud } from "../cloud/cloud.ts";
import { connectTill } from "../cloud/connect.ts";
import { answering, changingReply, cutConnection, type Fault, hang, loseReply } from "../cloud/faults.ts";
import { openOtherTill } from "../other-till.ts";
import { editedData } from "./differences.ts";
import { type EditName, edits } from "./edits.ts";
import { Till } from "./till.ts";

const modules = moduleKeys.filter((key) => key !== "cloudBackup");
const editNames = Object.keys(edits) as EditName[];
const clockErrorsHours = [0, 3, -2];
const [read, operations, masterData, users, configuration] = [
  "sync:read",
  "sync:write:operations",
  "sync:write:master-data",
  "sync:write:users",
  "sync:write:configuration",
];
const everything = ["*"];
/** What the cloud may allow a till. */
const rights: readonly string[][] = [
  everything,
  everything,
  [read, operations, masterData],
  [read, operations],
  [read],
  [read, operations, masterData, users],
  [read, operations, masterData, configuration],
];
/** As a cloud may answer once, although nobody has changed what the till may send. */
const withoutRights: Fault = changingReply(() => ({ capabilities: [] }));
const nothingToPick = new Error("NOTHING_TO_PICK: no such row yet");

export class History {
  readonly cloud: TestCloud;
  readonly tills: [Till, ...Till[]];
  /** What happened, for the message of a test that fails. */
  readonly story: string[] = [];
  readonly #random: Random;
  readonly #backups = new Map<Till, string>();
  /** To these, what they sent after their backup is news. */
  readonly #restored = new Set<Till>();
  #time = new Date();

  private constructor(seed: number, cloud: TestCloud, tills: Till[]) {
    this.#random = new Random(seed);
    this.cloud = cloud;
    this.tills = tills as this["tills"];
  }

  static async open(seed: number, names: readonly string[]): Promise<History> {
    const openTill = async (name: string, index: number) =>
      new Till(name, await openOtherTill(), (clockErrorsHours[index] ?? 0) * 3_600_000);
    const tills = await Promise.all(names.map(openTill));
    return new History(seed, await startTestCloud(), tills);
  }

  /** The first till makes one edit of each kind and sends the shop; the others then join it. */
  async begin(firstEdits = editNames): Promise<void> {
    const [first, ...others] = this.tills;
    await first.inside.setUpShop(this.tills.map(({ name }) => name));
    for (const name of firstEdits) await this.#edit(first, name);
    await connectTill(this.cloud, modules, first.process);
    while (await first.inside.tick()) await this.#pass(1);
    for (const till of others) {
      await connectTill(this.cloud, modules, till.process);
      await till.inside.joinShop(this.cloud.store.journal);
    }
  }

  /** Everybody keeps to a few kinds of edit for a while, so that the tills get in each other's way. */
  async work(steps: number): Promise<void> {
    const random = this.#random;
    const habits = Array.from({ length: 4 }, () => random.of(editNames));
    for (let step = 0; step < steps; step++) {
      const till = random.of(this.tills);
      await this.#pass(random.happens(0.05) ? 360 : random.between(1, 20));
      if (random.happens(0.08)) this.#changeRights(random.of(this.tills), random.of(rights));
      const roll = random.next();
      if (roll < 0.45) await this.#edit(till, random.of(habits));
      else if (roll < 0.52) await this.#syncWhileEditing(till, random.of(habits));
      else if (roll < 0.76) await this.#syncAlone(till);
      else if (roll < 0.89) await this.#syncWithFault(till);
      else await this.#resolveConflicts(till);
    }
  }

  #deviceOf = (till: Till) => this.cloud.store.devices[this.tills.indexOf(till)];

  #changeRights(till: Till, capabilities: readonly string[]): void {
    const device = this.#deviceOf(till);
    if (!device || device.capabilities.join() === capabilities.join()) return;
    device.capabilities = [...capabilities];
    this.story.push(`${till.name} may ${capabilities.join(" ")}`);
  }

  /** For `suffer("restore")`. */
  async backUp(): Promise<void> {
    for (const till of this.tills) {
      await till.attend(this.#time);
      this.#backups.set(till, (await till.request("backup:create", { token: till.token })).id);
    }
  }

  async suffer(mishap: "restore" | "loss of rights" | "kill at push" | "kill while applying"): Promise<void> {
    const random = this.#random;
    const till = random.of(this.tills);
    await this.#edit(till, "sell");
    this.story.push(`${till.name} suffers a ${mishap}`);
    if (mishap === "restore") return this.#restoreAfterMonths(till);
    if (mishap === "loss of rights") return this.#loseRightsAfterPush(till);
    const [hasArrived, delayMs] = [random.happens(0.7), random.between(0, 40)];
    const moment = Promise.withResolvers<void>();
    if (mishap === "kill at push") {
      this.cloud.failNext("/sync/push", (serve) => {
        if (hasArrived) serve();
        moment.resolve();
        return hang(serve);
      });
    } else {
      this.cloud.failNext("/sync/events", (serve) => {
        setTimeout(moment.resolve, delayMs);
        return serve();
      });
    }
    const run = till.inside.tick();
    await Promise.race([moment.promise, run]);
    await Promise.all([run.catch(() => {}), till.restart("kill", this.#time)]);
    this.cloud.clearFaults();
  }

  /** Nobody knows whether the push has arrived, and what it held is edited again. */
  async #loseRightsAfterPush(till: Till): Promise<void> {
    this.#changeRights(till, everything);
    for (let run = 0; run < 5 && (await this.#sync(till)); run++);
    const editAll = async () => {
      for (const name of ["rename supplier", "rename customer", "change settings"] as const)
        await this.#edit(till, name);
    };
    await editAll();
    this.cloud.failNext("/sync/push", loseReply);
    await this.#sync(till);
    this.#changeRights(till, [read]);
    await editAll();
    for (const _ of [1, 2]) await this.#syncAlone(till);
  }

  /** By then the others have pruned their history. What the till has sent since its backup comes back from the cloud. */
  async #restoreAfterMonths(till: Till): Promise<void> {
    // What it could not send would be lost.
    this.#changeRights(till, everything);
    await this.#pass(100 * 86_400);
    for (const other of this.tills) await this.#sync(other);
    for (let run = 0; run < 5 && till.db.count("CashSession", { status: "OPEN" }) > 0; run++) {
      await this.#edit(till, "close the day");
      await this.#sync(till);
    }
    for (let run = 0; run < 10 && (await this.#sync(till)); run++);
    this.#restored.add(till);
    await till.attend(this.#time);
    const backupId = this.#backups.get(till);
    await till.request("backup:restore", {
      token: till.token,
      backupId: backupId ?? "",
      confirmationText: "RESTAURER",
    });
    await till.restart("close", this.#time);
    // As the owner is told to, or a user who is edited now would be under review.
    await this.#sync(till);
  }

  allowEverything(): void {
    for (const till of this.tills) this.#changeRights(till, everything);
  }

  /** Nobody works any more, except to resolve conflicts. Returns whether all tills then find nothing to do. */
  async comeToRest(rounds = 15): Promise<boolean> {
    for (let round = 0; round < rounds; round++) {
      // Longer than any retry delay or lease.
      await this.#pass(40 * 60);
      let isQuiet = true;
      for (const till of this.tills) {
        for (let run = 0; run < 3 && (await this.#sync(till)); run++) isQuiet = false;
        if (await this.#resolveConflicts(till)) isQuiet = false;
      }
      if (isQuiet) return true;
    }
    return false;
  }

  /** For a test that goes on with requests of its own. */
  async signEverybodyIn(): Promise<void> {
    for (const till of this.tills) await till.attend(this.#time);
  }

  async close(): Promise<void> {
    await Promise.all([this.cloud.stop(), ...this.tills.map((till) => till.process.kill())]);
  }

  async #pass(seconds: number): Promise<void> {
    this.#time = new Date(this.#time.getTime() + seconds * 1000);
    await Promise.all(this.tills.map((till) => till.setTime(this.#time)));
  }

  async #edit(till: Till, name: EditName): Promise<void> {
    await this.#pass(1);
    await till.attend(this.#time);
    const random = this.#random;
    const pick = <Row>(rows: readonly Row[]) => {
      if (rows.length === 0) throw nothingToPick;
      return random.of(rows);
    };
    const { request, token, db } = till;
    const label = `${till.name}${this.story.length}`;
    await this.#tell(`${till.name}: ${name}`, async () => edits[name]({ request, token, db, random, label, pick }));
  }

  /** Returns whether there was a run. */
  async #sync(till: Till): Promise<boolean> {
    const result = await till.inside.tick();
    if (result) this.story.push(`${till.name} syncs: ${result.message}`);
    return result !== null;
  }

  /** What a till has sent itself comes back with the journal, and must change nothing on it. */
  async #syncAlone(till: Till): Promise<void> {
    const { appliedRevision } = till.db.get("CloudConnectionSettings", {});
    const news = this.cloud.store.journal.slice(Number(appliedRevision));
    const isOwn = !this.#restored.has(till) && news.every(({ deviceId }) => deviceId === this.#deviceOf(till)?.id);
    const before = isOwn ? editedData(till.db) : null;
    await this.#sync(till);
    if (before === null || before === editedData(till.db)) return;
    throw new Error([...this.story, `${till.name} has undone its own edit`].join("\n"));
  }

  /** Any till makes an edit, and another one even sends it, while the cloud keeps this till waiting. */
  async #syncWhileEditing(till: Till, name: EditName): Promise<void> {
    const editor = this.#random.of(this.tills);
    let meanwhile: Promise<unknown> | undefined;
    this.cloud.failNext(this.#random.of(["/sync/push", "/sync/events", "/sync/ack"]), async (serve) => {
      meanwhile = this.#edit(editor, name).then(() => editor !== till && this.#sync(editor));
      await Promise.allSettled([meanwhile]);
      return serve();
    });
    await this.#sync(till);
    this.cloud.clearFaults();
    await meanwhile;
  }

  async #syncWithFault(till: Till): Promise<void> {
    const [path, fault] = this.#random.of<[string, Fault]>([
      ["/sync/push", loseReply],
      ["/sync/push", loseReply],
      ["/sync/push", cutConnection],
      ["/sync/push", answering(503)],
      ["/sync/events", cutConnection],
      ["/sync/events", withoutRights],
      ["/sync/ack", loseReply],
    ]);
    this.story.push(`${fault.name || "refusal"} at ${path}`);
    this.cloud.failNext(path, fault);
    await this.#sync(till);
    this.cloud.clearFaults();
    if (this.#random.happens(0.3)) this.#changeRights(till, this.#random.of(rights));
  }

  /** Returns whether any was open. */
  async #resolveConflicts(till: Till): Promise<boolean> {
    const newestFirst = { orderBy: { detectedAt: "desc", id: "desc" } } as const;
    if (till.db.count("SyncConflict", { status: "OPEN" }) === 0) return false;
    await till.attend(this.#time);
    await this.#sync(till);
    for (const { id: conflictId, aggregateType } of till.db.many("SyncConflict", { status: "OPEN" }, newestFirst)) {
      const resolution = this.#random.of(["KEEP_LOCAL", "USE_REMOTE"] as const);
      await this.#tell(`${till.name}: ${resolution} for ${aggregateType}`, () =>
        till.request("cloudApi:resolveConflict", { token: till.token, conflictId, resolution }),
      );
    }
    return true;
  }

  /** A refusal is part of the story. A defect or a wrong request ends it. */
  async #tell(what: string, act: () => Promise<unknown>): Promise<void> {
    try {
      await act();
      this.story.push(what);
    } catch (error) {
      const code = /^[A-Z_]+(?=: )/.exec((error as Error).message)?.[0];
      if (!code || /INTERNAL|VALIDATION|FORBIDDEN|AUTH|SESSION_(LOCKED|EXPIRED)/.test(code)) {
        throw new Error(`${what}: ${(error as Error).message}`, { cause: error });
      }
      this.story.push(`${what} is refused with ${code}`);
    }
  }
}
