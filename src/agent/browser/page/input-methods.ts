import type { TrustedInput } from "#common/operations/page-driver-operations.ts";
import type { DockedWebviewElement } from "#platform/docked-webview/docked-webview-element.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import type { DockedBrowserAgent, PageMethods } from "../core/contract.ts";
import { webContentsIdOf } from "./script-methods.ts";

/** At a person's pace a longer text takes more time than a step has. */
const longestTypedLikeAPerson = 150;
const longestTyped = 1000;

export function makeInputMethods(
  agent: DockedBrowserAgent,
): Pick<PageMethods, "sendNativeTrustedClick" | "sendNativeTrustedText"> {
  return {
    sendNativeTrustedClick: (x, y, signal) => perform(agent.getActiveWebview(), { kind: "click", x, y }, signal),

    async sendNativeTrustedText({ text, submit, ...field }, signal) {
      // The same page to the end, whichever tab the owner looks at meanwhile.
      const page = agent.getActiveWebview();
      const typing = { ...field, kind: "type" } as const;
      if (text.length <= longestTyped) {
        return perform(page, { ...typing, text, submit, humanJitter: text.length <= longestTypedLikeAPerson }, signal);
      }
      const isCleared = await perform(page, { ...typing, text: "" }, signal);
      if (!isCleared || !mayAct(signal)) return false;
      page?.insertText(text);
      return !submit || perform(page, { ...typing, text: "", clearFirst: false, submit }, signal);
    },
  };

  function mayAct(signal: AbortSignal): boolean {
    return !signal.aborted && agent.controlMode === "agent";
  }

  async function perform(
    page: DockedWebviewElement | null,
    input: Omit<TrustedInput, "webContentsId">,
    signal: AbortSignal,
  ): Promise<boolean> {
    const bridge = getShellBridge();
    const webContentsId = webContentsIdOf(page);
    if (!bridge?.nativeWebviewInput777 || !webContentsId || !mayAct(signal)) return false;

    const [x, y] = [input.x, input.y].map((place) => Math.max(4, Math.round(place))) as [number, number];
    agent.agentCursorOverlay = { tabId: agent.activeTabId, x, y };
    agent.emit();

    const cancel = () => void bridge.nativeCancelInput777?.({ webContentsId }).catch(() => {});
    signal.addEventListener("abort", cancel);
    const stopWatching = agent.subscribe(({ controlMode }) => {
      if (controlMode === "user") cancel();
    });
    const reply = await bridge.nativeWebviewInput777({ ...input, webContentsId, x, y }).catch(() => ({ ok: false }));
    signal.removeEventListener("abort", cancel);
    stopWatching();
    return reply.ok;
  }
}
