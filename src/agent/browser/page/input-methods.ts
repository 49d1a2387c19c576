import type { ChromeInput } from "#common/operations/real-chrome-operations.ts";
import type { PageScriptAnswer } from "#platform/page-script/to-page-script.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import type { DockedBrowserAgent, PageMethods } from "../core/contract.ts";
import type { FrameWay } from "../snapshot/snapshot-contract.ts";
import { callInTab } from "./call-in-tab.ts";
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
  paste(text: string, isWithin: boolean, html?: string, frame?: FrameWay): Promise<PageScriptAnswer<boolean>>;
}

export function makeInputMethods(
  agent: DockedBrowserAgent,
): Pick<PageMethods, "sendNativeTrustedClick" | "sendNativeTrustedText"> {
  return {
    sendNativeTrustedClick: (x, y, signal, { isDouble } = { isDouble: false }) => perform(findPage(), { kind: "click", x, y, isDouble }, signal),

    async sendNativeTrustedText({ text, html, submit, frame, ...field }, signal) {
      // The same page to the end, whichever tab the owner looks at meanwhile.
      const page = findPage();
      const typing = { ...field, kind: "type" } as const;
      if (!html && text.length <= longestTyped && !/[\r\n]/.test(text)) {
        return perform(page, { ...typing, text, submit, humanJitter: text.length <= longestTypedLikeAPerson }, signal);
      }
      // Pasted, lines become what the editor makes of them, such as paragraphs.
      const isCleared = await perform(page, { ...typing, text: "" }, signal);
      if (!isCleared || !mayAct(signal)) return false;
      const pasted = await page?.paste(text, field.hasSoftBreaks === true, html, frame);
      // A page that hasn't answered may still be at it.
      if (!pasted?.ok || !mayAct(signal)) return false;
      if (pasted.value && !submit) return true;
      const rest = { text: pasted.value ? "" : text, clearFirst: false, submit, hasSoftBreaks: field.hasSoftBreaks };
      return perform(page, { kind: "type", ...rest, humanJitter: false }, signal);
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
        paste: (text, isWithin, html, frame) => callInPage(agent, "insertLongText", [text, isWithin, html], { timeoutMs: longestPasteMs, ...(frame && { frame }) }),
      } : null;
    }
    const page = agent.getActiveWebview();
    const webContentsId = webContentsIdOf(page);
    const perform = bridge?.nativeWebviewInput777;
    return page && webContentsId && perform ? {
      tabId: agent.activeTabId,
      perform: (input) => perform({ ...input, webContentsId }),
      cancel: () => bridge.nativeCancelInput777?.({ webContentsId }),
      paste: (text, isWithin, html, frame) => callInTab(page, "insertLongText", [text, isWithin, html], longestPasteMs, frame),
    } : null;
  }

  function mayAct(signal: AbortSignal): boolean {
    return !signal.aborted && agent.controlMode === "agent";
  }

  async function perform(page: PageInput | null, input: ChromeInput, signal: AbortSignal): Promise<boolean> {
    if (!page || !mayAct(signal)) return false;
    const [x, y] = [input.x, input.y].map((place) => (place === undefined ? place : Math.max(4, Math.round(place))));
    if (x !== undefined && y !== undefined) agent.showWork({ cursor: page.tabId ? { tabId: page.tabId, x, y } : null });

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
