import type { ChromeInput } from "#common/operations/real-chrome-operations.ts";
import type { PageScriptAnswer } from "#platform/page-script/to-page-script.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import type { DockedBrowserAgent, PageMethods } from "../core/contract.ts";
import { callInTab } from "./call-in-tab.ts";
import { insertLongText } from "./insert-long-text.ts";
import { callInPage, webContentsIdOf } from "./script-methods.ts";

/** At a person's pace a longer text takes more time than a step has. */
const longestTypedLikeAPerson = 150;
const longestTyped = 1000;
/** A rich editor takes its time over a book. */
const longestPasteMs = 25_000;

/** The host's input for one page. */
interface PageInput {
  /** The docked tab that shows it, "" in real Chrome. */
  tabId: string;
  perform(input: ChromeInput): Promise<{ ok: boolean }>;
  cancel(): Promise<unknown> | undefined;
  /** False where the page has no use for it. */
  paste(text: string): Promise<PageScriptAnswer<boolean>>;
  insertText(text: string): void;
}

export function makeInputMethods(
  agent: DockedBrowserAgent,
): Pick<PageMethods, "sendNativeTrustedClick" | "sendNativeTrustedText"> {
  return {
    sendNativeTrustedClick: (x, y, signal) => perform(findPage(), { kind: "click", x, y }, signal),

    async sendNativeTrustedText({ text, submit, ...field }, signal) {
      // The same page to the end, whichever tab the owner looks at meanwhile.
      const page = findPage();
      const typing = { ...field, kind: "type" } as const;
      if (text.length <= longestTyped) {
        return perform(page, { ...typing, text, submit, humanJitter: text.length <= longestTypedLikeAPerson }, signal);
      }
      const isCleared = await perform(page, { ...typing, text: "" }, signal);
      if (!isCleared || !mayAct(signal)) return false;
      const pasted = await page?.paste(text);
      // A page that hasn't answered may still be at it.
      if (!pasted?.ok || !mayAct(signal)) return false;
      if (!pasted.value) page?.insertText(text);
      return !submit || perform(page, { ...typing, text: "", clearFirst: false, submit }, signal);
    },
  };

  function findPage(): PageInput | null {
    const bridge = getShellBridge();
    if (agent.viewMode === "chrome") {
      const perform = bridge?.chromeTrustedInput;
      return perform ? {
        tabId: "",
        perform,
        cancel: () => bridge.chromeCancelInput?.(),
        paste: (text) => callInPage(agent, insertLongText, [text], { timeoutMs: longestPasteMs }),
        insertText: (text) => void bridge.chromeInput?.({ type: "insertText", text }).catch(() => {}),
      } : null;
    }
    const page = agent.getActiveWebview();
    const webContentsId = webContentsIdOf(page);
    const perform = bridge?.nativeWebviewInput777;
    return page && webContentsId && perform ? {
      tabId: agent.activeTabId,
      perform: (input) => perform({ ...input, webContentsId }),
      cancel: () => bridge.nativeCancelInput777?.({ webContentsId }),
      paste: (text) => callInTab(page, insertLongText, [text], longestPasteMs),
      insertText: (text) => page.insertText(text),
    } : null;
  }

  function mayAct(signal: AbortSignal): boolean {
    return !signal.aborted && agent.controlMode === "agent";
  }

  async function perform(page: PageInput | null, input: ChromeInput, signal: AbortSignal): Promise<boolean> {
    if (!page || !mayAct(signal)) return false;
    const [x, y] = [input.x, input.y].map((place) => Math.max(4, Math.round(place))) as [number, number];
    agent.showWork({ cursor: page.tabId ? { tabId: page.tabId, x, y } : null });

    const cancel = () => void page.cancel()?.catch(() => {});
    signal.addEventListener("abort", cancel);
    const stopWatching = agent.subscribe(({ controlMode }) => {
      if (controlMode === "user") cancel();
    });
    const reply = await page.perform({ ...input, x, y }).catch(() => ({ ok: false }));
    signal.removeEventListener("abort", cancel);
    stopWatching();
    return reply.ok;
  }
}
