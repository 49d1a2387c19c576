// @vitest-environment happy-dom
import { expect, it, vi } from "vitest";
import { getWordOrigins } from "#conversation/limits/word-origins.ts";
import { getTurnSessionId } from "#conversation/session/session-prompts.ts";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import type { ShownFile } from "../../in-page/read-shown-files.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";
import type { PageReading } from "./page-reading.ts";
import { withDocuments } from "./with-documents.ts";

/**
 * Begins with the words that `withDocuments` looks for at the start of a line, without which a
 * page with text of its own is returned as it is.
 */
const line = '(Here is the document "c.pdf", which only the owner can read unless its text follows.)';
const shown = vi.fn<() => ShownFile[]>();
vi.mock("../page/script-methods.ts", () => ({ callInPage: async () => ({ ok: true, value: shown() }) }));

it.each<[string, page: string, dataUrl: string, expected: string]>([
  ["a contract in the page", `Sign here\n${line}`, "data:1", `Sign here\n${line}\n(The document "c.pdf" says:)\nFor 5 years`],
  ["a contract in its place", "", "data:1", "For 5 years"],
  ["one that can't be read", "", "", line],
  ["a page without any", "Sign here", "data:1", "Sign here"],
])("tells %s, and reads it once", async (name, text, dataUrl, expected) => {
  // Would yield text in every row; the unreadable one gets none because its empty data URL is
  // never handed over.
  setShellBridge({ extractPdfText: async () => ({ text: "For 5 years" }) } as Partial<ShellBridge> as ShellBridge);
  shown.mockReset().mockReturnValue([{ url: `http://${name.length}.test/c.pdf`, dataUrl, line }]);
  // The last reading is kept by agent object, so a new one starts with nothing known.
  const agent = {} as DockedBrowserAgent;
  const page = { url: `http://${name.length}.test/`, text } as PageReading;
  // The second round has the same address and document lines, so it is answered from the reading
  // kept in the first.
  for (let time = 0; time < 2; time++) expect((await withDocuments(agent, page)).text).toBe(expected);
  const isRead = expected.includes("5 years");
  expect(shown).toHaveBeenCalledTimes(text === "Sign here" ? 0 : 1);
  // The text is noted under the address of the PDF, not of the page, and only if there is some.
  expect(getWordOrigins(getTurnSessionId()).readings.some(({ source }) => source === `http://${name.length}.test/c.pdf`)).toBe(isRead);
});
