// Opens every page, each of its tabs and its first record after a million sales. Reports, of the requests that the page
// sends meanwhile, the longest pause of the service, the longest in processor time, and the slowest reply.
import { readFileSync } from "node:fs";
import { setTimeout as wait } from "node:timers/promises";
import type { Page } from "playwright-core";
import { registerIpcHandlers } from "../../main/app/register-channels.ts";
import { getDatabaseClient } from "../../main/database/client.ts";
import { setDesktop } from "../../main/desktop/desktop.ts";
import { FakeDesktop } from "../../main/desktop/fake-desktop.ts";
import { type Answer, answerRequest } from "../../main/runtime/dispatcher.ts";
import { stopCloudSyncScheduler } from "../../main/sync/scheduler.ts";
import { giveRootCredentials, pin } from "../../test/fixtures/users.ts";
import { openBrowser, openInterface, signInWithPin } from "../../test/interface.ts";
import { measureStall, type Report, type Stall } from "../measure.ts";

export { size } from "./sales.ts";

const quietMs = 500;

export async function measure(report: Report): Promise<void> {
  const desktop = new FakeDesktop();
  setDesktop(desktop);
  registerIpcHandlers();
  const { username } = giveRootCredentials();
  const requests = new TimedRequests();
  const browser = await openBrowser();
  try {
    const page = await openInterface(browser, desktop, undefined, { answer: requests.answer });
    const all: Timed[] = [];
    const step: Step = async (what, act) => {
      await act();
      const sent = await requests.take(page);
      all.push(...sent);
      if (sent.length > 0) report(what, describe(sent));
    };
    await step("Sign-in page", () => page.locator(".pin input").waitFor());
    await step("Signing in, with the frame and the dashboard", () => signIn(page, username));
    for (const route of listRoutes()) await visit(page, route, step);
    report(`All ${all.length} requests`, describe(all));
  } finally {
    await browser.close();
    stopCloudSyncScheduler();
    setDesktop(null);
  }
}

type Step = (what: string, act: () => Promise<unknown>) => Promise<void>;

function listRoutes(): string[] {
  const source = readFileSync(new URL("../../renderer/routes.tsx", import.meta.url), "utf8");
  return [...source.matchAll(/path: "(.+?)"/g)].map(([, route = ""]) => route);
}

async function signIn(page: Page, username: string): Promise<void> {
  await signInWithPin(page, { username, pin });
  await page.locator("[data-frame]").waitFor();
}

async function visit(page: Page, route: string, step: Step): Promise<void> {
  const saleId = getDatabaseClient().get("Sale", {}, { orderBy: { id: "desc" } }).id;
  await step(route, () => page.evaluate(`location.hash = "${route.replace(":id", saleId)}"`));

  // The settings' segmented controls are values of a form, which would then refuse to be left.
  const choices = page.locator(`:is(.tabs, .stages${route === "/settings" ? "" : ", .segmented"}) > button:enabled`);
  const pressed = new Set<string>();
  async function pressEachChoice(): Promise<void> {
    const labels = await choices.allTextContents();
    const label = labels.find((one) => !pressed.has(one));
    if (label === undefined) return;
    pressed.add(label);
    await step(`${route}, ${label.slice(0, 24)}`, () => choices.nth(labels.indexOf(label)).dispatchEvent("click"));
    await pressEachChoice();
  }

  await pressEachChoice();
  const record = page.locator("tbody tr").first();
  if ((await record.count()) === 0) return;
  await step(`${route}, first record`, () => record.dispatchEvent("click"));
  await pressEachChoice();
}

interface Timed extends Stall {
  channel: string;
}

/** Answers the page's requests one after the other, so that each pause belongs to one request. */
class TimedRequests {
  readonly #timed: Timed[] = [];
  #last: Promise<unknown> = Promise.resolve();

  readonly answer = (channel: string, payload: unknown): Promise<Answer> => {
    // The wait lets the browser's driver, which shares this thread, pass on the previous reply.
    const answer = this.#last.then(() => wait(10)).then(() => this.#time(channel, payload));
    this.#last = answer;
    return answer;
  };

  /** Waits until the page has asked for no reply and no file for a while. Returns its requests since the last call. */
  async take(page: Page): Promise<Timed[]> {
    let hasAskedForFile = true;
    const noteFile = () => {
      hasAskedForFile = true;
    };
    page.on("request", noteFile);
    for (let seen: unknown; hasAskedForFile || seen !== this.#last; await wait(quietMs)) {
      [seen, hasAskedForFile] = [this.#last, false];
      await seen;
      await page.evaluate("new Promise((idle) => requestIdleCallback(idle))");
    }
    page.off("request", noteFile);
    return this.#timed.splice(0);
  }

  async #time(channel: string, payload: unknown): Promise<Answer> {
    let answer: Answer = { refusal: "" };
    const times = await measureStall(async () => {
      answer = await answerRequest(channel, payload, 1);
      // The window's pipe wraps the reply in a message of its own.
      Buffer.from(JSON.stringify(answer));
    });
    this.#timed.push({ channel, ...times });
    return answer;
  }
}

function describe(sent: readonly Timed[]): string {
  const longest = (time: keyof Stall) => {
    const found = sent.reduce((most, one) => (one[time] > most[time] ? one : most));
    return `${found[time].toFixed(0)} ms (${found.channel})`;
  };
  return `pause ${longest("stallMs")}, processor ${longest("stallCpuMs")}, reply ${longest("totalMs")}`;
}
