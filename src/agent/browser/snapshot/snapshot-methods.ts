import type { DockedWebviewEvents } from "#platform/docked-webview/docked-webview-element.ts";
import { revalidateElementFingerprint } from "#projects/director/element-fingerprint.ts";
import type { DockedBrowserAgent, PageMethods } from "../core/contract.ts";
import { callInPage } from "../page/script-methods.ts";
import { readChallengeScreen, readSecurityBlock } from "./challenge-reading.ts";
import { composeSnapshot } from "./compose-snapshot.ts";
import { readCachedPage } from "./headless-reading.ts";
import { joinDocuments, type PageReading } from "./page-reading.ts";
import { probeElement } from "./page-scripts/probe-element.ts";
import { readDocuments } from "./read-documents.ts";
import type { SnapshotFields, SnapshotMethods } from "./snapshot-contract.ts";
import { takeOverPage } from "./take-over-page.ts";
import { isTextIn } from "./visible-text.ts";
import { wrapPageText } from "./wrap-page-text.ts";

export function createSnapshotFields(): SnapshotFields {
  return {
    lastReadPageUrl: "",
    lastVisibleTextSignature: "",
    lastShownText: "",
    lastElementFrames: new Map(),
    lastReadFrames: [[]],
    currentActiveSubTabs: [],
  };
}

export function makeSnapshotMethods(
  agent: DockedBrowserAgent,
): SnapshotMethods & Pick<PageMethods, "readPageSnapshot" | "verifyNumericTargetFingerprintBeforeAct"> {
  let lastReading: Promise<unknown> = Promise.resolve();

  return {
    async readPageSnapshot() {
      agent.lastSnapshotWas404 = false;
      const cached = readCachedPage(agent);
      if (cached) return cached;
      const dialog = await agent.findOpenDialog();
      if (dialog) return describeDialog(dialog, agent.currentUrl);
      const challenge = await readChallengeScreen(agent);
      if (challenge) return challenge;
      const page = await readPage();
      if ("error" in page) {
        // It may have come up in the middle of the reading.
        const lateDialog = await agent.findOpenDialog();
        return lateDialog ? describeDialog(lateDialog, agent.currentUrl) : `❌ The page can't be read: ${page.error}`;
      }
      const block = await readSecurityBlock(agent, page);
      if (block) return block;
      const snapshot = composeSnapshot(agent, page);
      agent.maybeDraftColdAddonCandidate(page.url, snapshot, page.text);
      return snapshot;
    },

    async refreshPageFacts() {
      const page = await readPage();
      return "error" in page ? page.error : "";
    },

    forgetVisibleText(history = []) {
      if (!isTextIn(history, agent)) agent.lastVisibleTextSignature = "";
    },

    async verifyNumericTargetFingerprintBeforeAct(target, { expectedLabel = "", expectedHref = "" } = {}) {
      const targetId = /^#?(v?\d+)$/i.exec(target.trim())?.[1];
      if (!targetId) return { ok: true };
      const forms = [targetId, targetId.toLowerCase(), targetId.toUpperCase()];
      const snapshotFingerprint = forms.map((form) => agent.lastSnapshotFingerprints.get(form)).find(Boolean);
      // An earlier reading gave the number, and the element has gone since.
      const isOutdated = !snapshotFingerprint && Number(targetId) <= agent.lastElementNumber;
      if (!snapshotFingerprint && !expectedLabel && !expectedHref && !isOutdated) return { ok: true };
      const look = () => callInPage(agent, probeElement, [targetId], { frame: agent.lastElementFrames.get(targetId) ?? [] });
      let probe = await look();
      if (!probe.ok || !probe.value?.isConnected) {
        // The page may have drawn it anew. Then a new reading finds it under its old number.
        await readPage();
        probe = await look();
      }
      const check = revalidateElementFingerprint({
        targetId,
        snapshotFingerprint,
        liveElement: (probe.ok && probe.value) || undefined,
        explicitExpectedLabel: expectedLabel,
        explicitExpectedHref: expectedHref,
      });
      if (check.matched) return { ok: true };
      await agent.waitForNetworkAndDomIdle();
      const banner = "[🛡️ STALE [#ID] FINGERPRINT GUARD — ABORTED BEFORE CLICKING WRONG ELEMENT]:";
      const advice = "Re-indexed the settled page below — choose the updated [#ID] or target by exact visible text!";
      return { ok: false, abortedMessage: `${banner} ${check.reason} ${advice}\n\n${await agent.readPageSnapshot()}` };
    },
  };

  /** One reading after the other: two at once would give the same numbers twice. */
  function readPage(): Promise<PageReading | { error: string }> {
    const reading = lastReading.then(async () => {
      const read = await readDocuments(agent, agent.lastElementNumber);
      if ("error" in read) return read;
      agent.lastElementNumber = read.lastNumber;
      const page = joinDocuments(read.page);
      takeOverPage(agent, page);
      return page;
    });
    lastReading = reading.catch(() => {});
    return reading;
  }
}

function describeDialog({ kind, message, defaultText }: DockedWebviewEvents["dialog"], url: string): string {
  const heading = `⚠️ The page shows a dialog (${kind}) and stands still until it is answered.`;
  const typing = kind === "prompt" ? "type answers it with a text, " : "";
  const shown = defaultText ? `${message}\n(Filled in already: ${defaultText})` : message;
  return `${heading} ${typing}press_key "Enter" accepts it, "Escape" cancels it; the owner can answer it as well.\n${wrapPageText(shown, url)}`;
}
