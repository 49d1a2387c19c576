import { setTimeout as sleep } from "node:timers/promises";
import type { ViewInputEvent } from "#common/operations/docked-view-operations.ts";
import type { Outcome } from "#common/operations/operation-types.ts";
import type { RealChromeStateReply, RealChromeTab } from "#common/operations/real-chrome-operations.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import type { BrowserPage } from "../browser/browser-page.ts";
import { attachPageHands } from "../page-driver/attach-page-hands.ts";
import type { PageHands, PictureFormat } from "../page-driver/page-hands.ts";
import { PageDialogs } from "../views/page-dialogs.ts";
import { PageNavigation } from "../views/page-navigation.ts";
import type { ViewEvent } from "../views/view-event.ts";

const longestLoadMs = 12_000;
const closingTimeMs = 3000;
const silent = () => {};
/** A window of the studio may still name a tab from before the host was restarted, so numbers go on where the clock is. */
let lastId = -Math.floor(Date.now() / 1000);

/** One tab of the owner's Chrome, with the agent's hands in it. */
export class ChromeTab {
  readonly id = --lastId;
  readonly targetId: string;
  readonly profileKey: string;
  readonly ended: Promise<void>;
  readonly hands: PageHands;
  readonly #accountEmail: string;
  readonly #page: BrowserPage;
  readonly #navigation: PageNavigation;
  readonly #dialogs: PageDialogs;
  readonly #firstLoad: Promise<Outcome>;
  #settleFirstLoad: (outcome: Outcome) => void = silent;
  /** By the windows of the studio that have brought it to the front. */
  readonly #shownAt = new Map<string, number>();
  #usedAt = -Infinity;
  #usedBy = "";

  /** The page begins as soon as everything here listens to it. `opener`: the tab whose page has opened it. */
  constructor(page: BrowserPage, url: string, { profileKey, accountEmail }: Pick<RealChromeTab, "profileKey" | "accountEmail">, opener?: ChromeTab) {
    const { session, targetId, ended } = page;
    this.targetId = targetId;
    this.profileKey = profileKey;
    this.ended = ended;
    this.#accountEmail = accountEmail;
    this.#page = page;
    // What the owner copies in his own windows is nobody else's.
    this.hands = attachPageHands(session, (listener) => page.eachFrame(listener), async () => "", page, true);
    const { sending } = this.hands;
    if (opener) sending.follow(opener.hands.sending);
    else sending.expectLeaving(url);
    void ended.then(() => sending.close());
    this.#firstLoad = new Promise((resolve) => (this.#settleFirstLoad = resolve));
    this.#navigation = new PageNavigation(page, this.hands, url, (event) => this.#hear(event));
    this.#dialogs = new PageDialogs(session, null, silent);
    // Only downloads that somebody follows get their names.
    page.onDownload(silent);
    page.begin();
  }

  get shownAt(): number {
    return Math.max(0, ...this.#shownAt.values());
  }

  shownAtIn(windowId: string): number {
    return this.#shownAt.get(windowId) ?? 0;
  }

  /** The window whose agent has done something here last. */
  get usedBy(): string {
    return this.#usedBy;
  }

  /** Whether the agent has just done something here. */
  get isInUse(): boolean {
    return performance.now() - this.#usedAt < 3000;
  }

  get dialog(): RealChromeStateReply["dialog"] {
    const open = this.#dialogs.open;
    return open ? { kind: open.kind, message: open.message, defaultText: open.defaultText } : undefined;
  }

  describe(isActive: boolean): RealChromeTab {
    const { url, title } = this.#navigation.state;
    return { targetId: this.targetId, profileKey: this.profileKey, webContentsId: this.id, url, title, accountEmail: this.#accountEmail, isActive, ownerWorkedAt: this.hands.ownerWorkedAt };
  }

  async show(windowId: string): Promise<void> {
    this.#shownAt.set(windowId, performance.now());
    await this.#page.session.send("Page.bringToFront").catch(silent);
  }

  /** How its first page came. One that takes long may still come. */
  async awaitFirstLoad(load = this.#firstLoad): Promise<Outcome> {
    return Promise.race([load, sleep(longestLoadMs, { ok: true } as const, { ref: false })]);
  }

  /** Without the secrets that the page shows. */
  capture(format: PictureFormat): ReturnType<PageHands["capture"]> {
    return this.#page.withoutSecrets(() => this.hands.capture(format)).catch((error: unknown) => ({ ok: false, error: reasonOf(error) }));
  }

  takeSmallPicture(maxWidth: number): Promise<Buffer | null> {
    return this.#page.takeSmallPicture(maxWidth);
  }

  load(url: string): Promise<Outcome> {
    this.hands.sending.expectLeaving(url);
    return this.#dialogs.leave(() => this.#navigation.load(url));
  }

  travel(step: "back" | "stop"): Promise<Outcome> {
    if (step === "back") this.hands.sending.expectLeaving();
    return this.#navigation.travel(step, (go) => this.#dialogs.leaveByHistory(go));
  }

  async perform(input: Parameters<PageHands["perform"]>[0], windowId = ""): ReturnType<PageHands["perform"]> {
    this.#usedBy = windowId;
    this.#usedAt = Infinity;
    const reply = await this.hands.perform(input);
    this.#usedAt = performance.now();
    return reply;
  }

  dispatch(event: ViewInputEvent, windowId = ""): void {
    this.#usedBy = windowId;
    this.#usedAt = performance.now();
    // In his own window, the owner needs no host to press a key.
    if (!this.dialog) return this.hands.dispatch(event, true);
    if (event.type === "keyDown" && /^(?:Enter|Escape)$/.test(event.key)) this.#dialogs.answer(event.key === "Enter");
    if (event.type === "insertText" && this.dialog.kind === "prompt") this.#dialogs.answer(true, event.text);
  }

  async runScript(script: string, { frame, timeoutMs }: { frame?: readonly number[]; timeoutMs: number }): Promise<unknown> {
    if (this.dialog) return { error: "The page shows a dialog and runs no script until it is answered." };
    const reply = await this.hands.runScript({ world: "agent", script, timeoutMs }, frame);
    return reply.ok ? reply.result : { error: reply.error, ...(reply.timedOut && { timedOut: true }) };
  }

  /** `opened`: whether they are open now. */
  async toggleDevTools(): Promise<{ ok: boolean; opened: boolean; target: string }> {
    const opened = await this.#page.toggleDevTools();
    return { ok: true, opened, target: this.#navigation.state.title || this.#navigation.state.url };
  }

  async close(): Promise<void> {
    const { sending } = this.hands;
    // What a page sends when it is closed can't be held.
    if (sending.isAtWork && this.#navigation.state.url.startsWith("http")) {
      await this.load("about:blank");
      await sending.awaitAnswers();
    }
    this.#dialogs.expectLeaving();
    this.#page.close();
    await Promise.race([this.ended, sleep(closingTimeMs, undefined, { ref: false })]);
  }

  #hear(event: ViewEvent): void {
    if (event.type === "did-fail-load") this.#settleFirstLoad({ ok: false, error: event.error });
    if (event.type === "did-navigate" || event.type === "did-stop-loading") this.#settleFirstLoad({ ok: true });
  }
}
