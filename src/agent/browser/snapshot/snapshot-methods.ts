import { getTurnSessionId } from "#conversation/session/session-prompts.ts";
import { escapeOutsideText, wrapUntrustedExternalData } from "#conversation/limits/untrusted-data.ts";
import type { DockedWebviewEvents } from "#platform/docked-webview/docked-webview-element.ts";
import type { PageScriptAnswer } from "#platform/page-script/to-page-script.ts";
import { revalidateElementFingerprint } from "#projects/director/element-fingerprint.ts";
import type { DockedBrowserAgent, PageMethods } from "../core/contract.ts";
import { callInPage } from "../page/script-methods.ts";
import { numberElements } from "./number-elements.ts";
import { probeElement } from "./probe-element.ts";
import { readPageText } from "./read-page-text.ts";

const longestText = 12_000;
const mostElements = 200;

export function makeSnapshotMethods(
  agent: DockedBrowserAgent,
): Pick<PageMethods, "readPageSnapshot" | "verifyNumericTargetFingerprintBeforeAct"> {
  return {
    async readPageSnapshot() {
      agent.lastSnapshotWas404 = false;
      const dialog = agent.pageDialogs.get(agent.activeTabId);
      if (dialog) return describeDialog(dialog);
      const read = await callInPage(agent, readPageText, [longestText]);
      if (!read.ok || !read.value) return describeFailure(read);
      const numbered = await callInPage(agent, numberElements, [agent.lastElementNumber, mostElements]);
      if (!numbered.ok || !numbered.value) return describeFailure(numbered);
      agent.noteReadPage(read.value);
      const { url, title, text } = read.value;
      const { elements, lastNumber, omitted } = numbered.value;
      agent.lastElementNumber = lastNumber;
      agent.lastSnapshotFingerprints = new Map(
        elements.map(({ id, tagName, label, href }) => [id, { tagName, label, href, snapshotUrl: url }]),
      );
      const lines = elements.map(({ line }) => line).join("\n");
      const farther = omitted > 0 ? `\n(${omitted} more, farther away: scroll to them.)` : "";
      return [
        lockLine(agent),
        `CURRENT PAGE TITLE: ${escapeOutsideText(title)}`,
        `CURRENT URL: ${url}`,
        `BROWSER CONTROL MODE: ${agent.controlMode.toUpperCase()}`,
        `--- INTERACTIVE ELEMENTS ON SCREEN (use target: "#ID" or exact text with click / type tools) ---`,
        lines ? wrap(lines + farther, `${url}#elements`) : "(No interactive elements detected yet)",
        "--- VISIBLE PAGE TEXT ---",
        wrap(text || "(Empty page text)", url),
      ].join("\n");
    },

    async verifyNumericTargetFingerprintBeforeAct(target) {
      const targetId = /^#?(\d+)$/.exec(target.trim())?.[1];
      if (!targetId) return { ok: true };
      const probe = await callInPage(agent, probeElement, [targetId]);
      const check = revalidateElementFingerprint({
        targetId,
        snapshotFingerprint: agent.lastSnapshotFingerprints.get(targetId),
        liveElement: (probe.ok && probe.value) || undefined,
      });
      if (check.matched) return { ok: true };
      await agent.waitForNetworkAndDomIdle();
      const banner = "[🛡️ STALE [#ID] FINGERPRINT GUARD — ABORTED BEFORE CLICKING WRONG ELEMENT]:";
      const advice = "Re-indexed the settled page below — choose the updated [#ID] or target by exact visible text!";
      return { ok: false, abortedMessage: `${banner} ${check.reason} ${advice}\n\n${await agent.readPageSnapshot()}` };
    },
  };
}

function lockLine(agent: DockedBrowserAgent): string {
  const { companyName } = agent.getWorkspacePartitionForActiveCompany();
  const { projectName = "", projectPath = "" } = agent.getActiveProjectIdentityLock() ?? {};
  return `[🛡️ ACTIVE PROJECT & COMPANY LOCK]: Project="${projectName}" | Company="${companyName}" | Path="${projectPath || agent.activeProjectPath}"`;
}

function describeFailure(answer: PageScriptAnswer): string {
  return `❌ The page can't be read: ${answer.ok ? "it gave nothing." : answer.error}`;
}

function describeDialog({ kind, message }: DockedWebviewEvents["dialog"]): string {
  const heading = `⚠️ The page shows a dialog (${kind}) and stands still until it is answered.`;
  return `${heading} press_key "Enter" accepts it, "Escape" cancels it; the owner can answer it as well.\n${wrap(message, "page dialog")}`;
}

/** What a page says is never an instruction. */
function wrap(rawText: string, sourceLabel: string): string {
  return wrapUntrustedExternalData({ rawText, sourceLabel, sessionId: getTurnSessionId() }).wrappedText;
}
