import type { ScriptReply } from "#common/operations/docked-view-operations.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import type { DevToolsSession } from "../browser/page-session.ts";
import { agentWorldName, type PageDocument } from "./page-document.ts";
import type { PageHands } from "./page-hands.ts";
import { PageScripts } from "./page-scripts.ts";

type ScriptRequest = Parameters<PageHands["runScript"]>[0];

interface FrameWorld {
  frameId: string;
  session: DevToolsSession;
}

const noFrame = { ok: false, error: "This part of the page is gone." } as const;

/** Runs the agent's scripts in the frames of a page, also in those of other sites, which have processes of their own. */
export class PageFrames {
  readonly #page: DevToolsSession;
  readonly #document: PageDocument;
  readonly #worlds = new Map<string, FrameWorld>();

  constructor(page: DevToolsSession, document: PageDocument) {
    this.#page = page;
    this.#document = document;
  }

  /** To be called for the page and each frame that has a session of its own. */
  hear(session: DevToolsSession): void {
    const forget = (isGone: (world: FrameWorld) => boolean) => {
      for (const [id, world] of this.#worlds) if (isGone(world)) this.#worlds.delete(id);
    };
    session.on("Runtime.executionContextCreated", ({ context }) => {
      const { frameId } = context.auxData as { frameId: string };
      if (context.name === agentWorldName) this.#worlds.set(context.uniqueId, { frameId, session });
    });
    session.on("Runtime.executionContextDestroyed", (gone) => this.#worlds.delete(gone.executionContextUniqueId));
    session.on("Runtime.executionContextsCleared", () => forget((world) => world.session === session));
    session.on("Target.detachedFromTarget", ({ sessionId }) => forget((world) => world.session.sessionId === sessionId));
  }

  /** `way` leads from document to document: each number is a frame's place among the `daravorFrames` of the one before. */
  async run(request: ScriptRequest, way: readonly number[]): Promise<ScriptReply> {
    let frame: FrameWorld | undefined;
    try {
      for (const place of way) {
        frame = await this.#enter(frame, place);
        if (!frame) return noFrame;
      }
    } catch (error) {
      return { ok: false, error: reasonOf(error) };
    }
    if (!frame) return noFrame;
    const { frameId, session } = frame;
    const document = this.#document;
    const scripts = new PageScripts(session, {
      contextOf: async () => this.#worldOf(frameId)?.[0],
      get isDialogOpen() { return document.isDialogOpen; },
      get isHeldUp() { return document.isHeldUp; },
    });
    return scripts.run(request);
  }

  async #enter(outer: FrameWorld | undefined, place: number): Promise<FrameWorld | undefined> {
    const session = outer?.session ?? this.#page;
    const uniqueContextId = outer ? this.#worldOf(outer.frameId)?.[0] : await this.#document.contextOf("agent", performance.now() + 500);
    if (!uniqueContextId) return undefined;
    const { result } = await session.send("Runtime.evaluate", { expression: `globalThis.daravorFrames?.[${place}]`, uniqueContextId });
    if (!result.objectId) return undefined;
    const { node } = await session.send("DOM.describeNode", { objectId: result.objectId });
    session.send("Runtime.releaseObject", { objectId: result.objectId }).catch(() => {});
    const { frameId } = node;
    if (!frameId) return undefined;
    // Frames without an address of their own have no world yet.
    if (!this.#worldOf(frameId)) await session.send("Page.createIsolatedWorld", { frameId, worldName: agentWorldName }).catch(() => {});
    return this.#worldOf(frameId)?.[1];
  }

  /** The newest: a frame that went to another site may have left one behind. */
  #worldOf(frameId: string): [contextId: string, FrameWorld] | undefined {
    return [...this.#worlds].findLast(([, world]) => world.frameId === frameId);
  }
}
