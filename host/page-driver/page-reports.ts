import { z } from "zod";
import { parseJson } from "#common/text/parse-json.ts";
import type { DevToolsSession } from "../browser/page-session.ts";
import agentWorldScript from "./agent-world.js?raw";
import type { OwnerInput } from "./owner-input.ts";
import { agentWorldName } from "./page-document.ts";
import type { PageReport } from "./page-hands.ts";

const reportBindingName = "daravorReport";

/** What our script in the agent's world tells. Pages can't reach the binding, so they can't tell lies with it. */
const messageSchema = z.discriminatedUnion("type", [
  z.object({ type: z.literal("title"), title: z.string() }),
  z.object({ type: z.literal("copied"), text: z.string() }),
  z.object({ type: z.literal("clipboard-changed") }),
  z.object({ type: z.literal("find") }),
  z.object({ type: z.literal("cursor"), cursor: z.string().regex(/^[a-z-]+$/) }),
  z.object({ type: z.literal("press-lost") }),
  z.object({ type: z.literal("leaving"), text: z.string() }),
  z.object({ type: z.literal("context-menu"), linkUrl: z.string(), selectedText: z.string(), isEditable: z.boolean() }),
]);

/** Passes on what a page tells by itself. */
export class PageReports {
  readonly #listeners = new Set<(report: PageReport) => void>();
  #lastCursor = "";
  #lastCopy = { text: "", at: 0 };
  #lostPresses = 0;
  /** What the page said last while it waited to turn into another one. */
  saidLeaving = "";

  /** How many presses have come to nothing because the page drew the button anew while it was down. */
  get lostPresses(): number {
    return this.#lostPresses;
  }

  subscribe(listener: (report: PageReport) => void): () => void {
    this.#listeners.add(listener);
    return () => void this.#listeners.delete(listener);
  }

  tell(report: PageReport): void {
    for (const listener of [...this.#listeners]) listener(report);
  }

  hear(session: DevToolsSession, readClipboard: () => Promise<string>, ownerInput: OwnerInput): void {
    session.on("Runtime.bindingCalled", async ({ name, payload }) => {
      if (name !== reportBindingName) return;
      const message = readMessage(payload);
      switch (message?.type) {
        case "title":
        case "find":
          return this.tell(message);
        case "copied":
          return this.#tellCopied(message.text);
        case "cursor":
          // Each frame of the page tells of its own part, so only here it shows whether anything changed.
          if (message.cursor !== this.#lastCursor) this.tell(message);
          this.#lastCursor = message.cursor;
          return;
        case "press-lost":
          this.#lostPresses += 1;
          return;
        case "leaving":
          this.saidLeaving = message.text;
          return;
        case "clipboard-changed":
          return this.#tellCopied(await readClipboard());
        case "context-menu":
          // Frames know only where it is within themselves.
          return this.tell({ ...message, ...ownerInput.lastPress });
      }
    });
    installReporter(session).catch(() => {});
  }

  /** Most ways to copy are told twice: by the page's event and by the clipboard. */
  #tellCopied(text: string): void {
    const isTold = text === this.#lastCopy.text && Date.now() - this.#lastCopy.at < 1000;
    if (!text || isTold) return;
    this.#lastCopy = { text, at: Date.now() };
    this.tell({ type: "copied", text });
  }
}

async function installReporter(session: DevToolsSession): Promise<void> {
  await Promise.all([
    session.send("Runtime.enable"),
    session.send("Runtime.addBinding", { name: reportBindingName, executionContextName: agentWorldName }),
    session.send("Page.addScriptToEvaluateOnNewDocument", {
      source: agentWorldScript, worldName: agentWorldName, runImmediately: true,
    }),
  ]);
}

function readMessage(payload: string): z.infer<typeof messageSchema> | null {
  return messageSchema.safeParse(parseJson(payload)).data ?? null;
}
