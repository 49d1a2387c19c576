import { middleCut } from "#common/text/middle-cut.ts";
import { noteWordOrigins } from "#conversation/limits/word-origins.ts";
import { getTurnSessionId } from "#conversation/session/session-prompts.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import type { ShownFile } from "../../in-page/read-shown-files.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";
import { callInPage } from "../page/script-methods.ts";
import type { PageReading } from "./page-reading.ts";

const longestText = { head: 9000, tail: 3000 };
const patienceMs = 8000;
const namesDocument = /^\(Here is the document "/m;

interface Read {
  page: string;
  files: readonly { name: string; line: string; text: string }[];
}

/** What was read last: a page is read with each step. */
const lastRead = new WeakMap<object, Read>();

/** A page with the text of the PDFs that stand in it, or in its place: what is signed there is mostly such a contract. */
export async function withDocuments(agent: DockedBrowserAgent, page: PageReading): Promise<PageReading> {
  if (!page.url.startsWith("http") || !(page.text === "" || namesDocument.test(page.text))) return page;
  const known = lastRead.get(agent);
  const read = known?.page === nameOf(page) ? known : { page: nameOf(page), files: await readFiles(agent) };
  lastRead.set(agent, read);
  if (page.text === "") return { ...page, text: read.files.map(({ line, text }) => text || line).join("\n") };
  // Behind all else: which lines of the page are only names goes by their places.
  return { ...page, text: [page.text, ...read.files.flatMap(({ name, text }) => (text ? [`(The document "${name}" says:)\n${text}`] : []))].join("\n") };
}

function nameOf({ url, text }: PageReading): string {
  return [url, ...text.split("\n").filter((line) => namesDocument.test(line))].join("\n");
}

async function readFiles(agent: DockedBrowserAgent): Promise<Read["files"]> {
  const shown = await callInPage(agent, "readShownFiles", [], { timeoutMs: patienceMs });
  return Promise.all(((shown.ok && shown.value) || []).map(async (file) => ({ name: file.url.split("/").at(-1) ?? "", line: file.line, text: await textOf(file) })));
}

async function textOf({ url, dataUrl }: ShownFile): Promise<string> {
  const { text = "" } = (dataUrl && (await getShellBridge()?.extractPdfText?.({ dataUrl }).catch(() => null))) || {};
  // Whoever looks at a signature later has to find all of it.
  if (text) noteWordOrigins(getTurnSessionId(), url, text);
  return middleCut(text, longestText);
}
