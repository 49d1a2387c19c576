import { setTimeout as sleep } from "node:timers/promises";
import type { Protocol } from "devtools-protocol";
import type { RunViewScript } from "#common/operations/docked-view-operations.ts";
import type { DevToolsSession } from "../browser/page-session.ts";

type ScriptWorld = RunViewScript["world"];
export const agentWorldName = "agent";

/** The document that a page shows at the moment: its address, where scripts run in it, and whether they can. */
export class PageDocument {
  readonly #onAddress: (url: string) => void;
  readonly #contexts = new Map<string, { frameId: string; world: ScriptWorld }>();
  #frameId: string | undefined;
  #isLeaving = false;
  #isDialogOpen = false;

  constructor(session: DevToolsSession, onAddress: (url: string) => void) {
    this.#onAddress = onAddress;
    session.on("Runtime.executionContextCreated", ({ context }) => {
      const { frameId, isDefault } = context.auxData as { frameId: string; isDefault: boolean };
      if (isDefault) this.#contexts.set(context.uniqueId, { frameId, world: "page" });
      else if (context.name === agentWorldName) this.#contexts.set(context.uniqueId, { frameId, world: "agent" });
    });
    session.on("Runtime.executionContextDestroyed", (gone) => this.#contexts.delete(gone.executionContextUniqueId));
    session.on("Runtime.executionContextsCleared", () => this.#contexts.clear());

    session.on("Page.frameStartedNavigating", ({ frameId }) => this.#setLeaving(frameId, true));
    session.on("Page.frameStoppedLoading", ({ frameId }) => this.#setLeaving(frameId, false));
    session.on("Page.frameNavigated", ({ frame }) => {
      if (!frame.parentId) this.#show(frame);
    });
    session.on("Page.navigatedWithinDocument", ({ frameId, url }) => {
      if (frameId === this.#frameId) this.#onAddress(url);
    });
    session.on("Page.javascriptDialogOpening", () => void (this.#isDialogOpen = true));
    session.on("Page.javascriptDialogClosed", () => void (this.#isDialogOpen = false));
  }

  /** For the document that was there first: no event tells of it. */
  async load(session: DevToolsSession): Promise<void> {
    const { frameTree } = await session.send("Page.getFrameTree");
    if (!this.#frameId) this.#show(frameTree.frame);
  }

  get isDialogOpen(): boolean {
    return this.#isDialogOpen;
  }

  /** The browser keeps scripts back while a dialog is open or another document is on its way. */
  get isHeldUp(): boolean {
    return this.#isDialogOpen || this.#isLeaving;
  }

  /** The context to run a script in, as soon as there is one; undefined when the deadline comes first. */
  async contextOf(world: ScriptWorld, deadline: number): Promise<string | undefined> {
    while (performance.now() < deadline) {
      for (const [id, context] of this.#isDialogOpen ? [] : this.#contexts) {
        if (context.frameId === this.#frameId && context.world === world) return id;
      }
      await sleep(10);
    }
    return undefined;
  }

  #show(frame: Protocol.Page.Frame): void {
    this.#frameId = frame.id;
    this.#isLeaving = false;
    this.#isDialogOpen = false;
    const url = frame.unreachableUrl ?? frame.url + (frame.urlFragment ?? "");
    // A page that has not begun yet stands at ":".
    if (URL.canParse(url)) this.#onAddress(url);
  }

  #setLeaving(frameId: string, isLeaving: boolean): void {
    if (frameId === this.#frameId) this.#isLeaving = isLeaving;
  }
}
