import { reasonOf } from "#common/text/reason-of.ts";
import { madeKeyInput } from "#platform/docked-webview/made-input.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import type { WritableAgent } from "../core/contract.ts";
import { awaitBuiltPage } from "../page/await-built-page.ts";
import { callInPage } from "../page/script-methods.ts";
import { askRealChrome, closedByOwner, mirrorRealChrome, refreshRealChrome } from "./chrome-mirror.ts";
import type { RealChromeFields, RealChromeMethods } from "./real-chrome-contract.ts";

type ChromePageMethods = Pick<
  RealChromeMethods,
  | "navigateInRealChrome" | "execScriptInRealChrome" | "findOpenDialog" | "pressKeyInRealChrome" | "goBackInRealChrome"
  | "waitForRealChromeIdle"
>;

const longestLoadMs = 12_000;

/** What the agent does in the page that real Chrome has in front. */
export function makeChromePageMethods(agent: WritableAgent<RealChromeFields>): ChromePageMethods {
  return {
    async navigateInRealChrome(url, accountEmail, signal = new AbortController().signal) {
      if (!(await refreshRealChrome(agent))) return { ok: false, error: closedByOwner };
      if (signal.aborted) return { ok: false, error: "Stopped." };
      const bridge = getShellBridge();
      const request = { url, ...(accountEmail && { accountEmail }) };
      const reply = await Promise.race([askRealChrome(agent, bridge?.navigateRealChrome?.(request)), endOf(signal)]);
      if (!reply) {
        void bridge?.chromeHistory?.({ step: "stop" }).catch(() => {});
        return { ok: false, error: signal.aborted ? "Stopped." : `The page did not open within ${longestLoadMs / 1000} seconds.` };
      }
      if (reply.tabs) mirrorRealChrome(agent, reply, { realChromeWindowCount: agent.realChromeWindowCount || 1 });
      if (reply.ok) await agent.waitForRealChromeIdle();
      return { ok: reply.ok, error: reply.error };
    },

    async execScriptInRealChrome(script, timeoutMs, frame) {
      const value = await getShellBridge()?.execInRealChrome?.(script, { timeoutMs, frame }).catch((error: unknown) => {
        return { error: reasonOf(error, "Chrome exec failed") };
      });
      const hasFailed = typeof value === "object" && value !== null && "error" in value && !("ok" in value);
      return hasFailed && !(await refreshRealChrome(agent)) ? { error: closedByOwner } : value;
    },

    async findOpenDialog() {
      if (agent.viewMode !== "chrome") {
        const dialog = agent.pageDialogs.get(agent.activeTabId);
        if (dialog) void agent.getActiveWebview()?.keepDialog().catch(() => {});
        return dialog;
      }
      return (await getShellBridge()?.listRealChromeTabs?.().catch(() => null))?.dialog;
    },

    async pressKeyInRealChrome(key) {
      if (!(await refreshRealChrome(agent))) return false;
      const press = getShellBridge()?.chromeInput;
      for (const type of ["keyDown", "keyUp"] as const) await press?.(madeKeyInput(type, key));
      return true;
    },

    async goBackInRealChrome() {
      if (!(await refreshRealChrome(agent))) return false;
      const went = await getShellBridge()?.chromeHistory?.({ step: "back" }).catch(() => null);
      return went?.ok ?? false;
    },

    async waitForRealChromeIdle() {
      const { realChromeActiveTargetId } = agent;
      await getShellBridge()?.chromeWaitNetworkIdle?.({ timeoutMs: 4000, quietWindowMs: 350 }).catch(() => {});
      await agent.waitForDomSettle(1200, 350);
      await awaitBuiltPage(agent);
      const size = await callInPage(agent, () => ({ width: innerWidth, height: innerHeight }), []);
      if (size.ok && size.value) agent.lastChromeViewportSize = size.value;
      const isOpen = await refreshRealChrome(agent);
      // What was done has opened another tab.
      if (isOpen && agent.realChromeActiveTargetId !== realChromeActiveTargetId) await agent.waitForRealChromeIdle();
    },
  };
}

/** Settles with nothing, when the signal ends the step or its time is up. */
function endOf(signal: AbortSignal): Promise<undefined> {
  const end = AbortSignal.any([signal, AbortSignal.timeout(longestLoadMs)]);
  return new Promise((resolve) => {
    if (end.aborted) resolve(undefined);
    end.addEventListener("abort", () => resolve(undefined), { once: true });
  });
}
