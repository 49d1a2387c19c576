/*
 * Checks one page in several browsers at once and gathers a finding for each of them. A run first
 * checks the address, then visits side by side, and hands all findings to writeMatrix. A browser
 * that is missing or fails gives a finding with loaded: false and a reason, so the others still
 * count. Only a refused address, or trouble outside the visits themselves, makes the whole run
 * fail.
 */
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { checkNavigationBlocklist } from "#common/guards/navigation-blocklist.ts";
import { parseWebAddress } from "#common/net/address.ts";
import type { CrossBrowserEngine, CrossBrowserFinding, MissionOperations } from "#common/operations/mission-operations.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { findChromium } from "../browser/find-chromium.ts";
import { outcomeOf } from "../operations/outcome-of.ts";
import type { Surroundings, VisitPage } from "./engine-visit.ts";
import { visitInChromium } from "./visit-in-chromium.ts";
import { findFirefox, visitInFirefox } from "./visit-in-firefox.ts";
import { findWebKit, visitInWebKit } from "./visit-in-webkit.ts";
import { writeMatrix } from "./write-matrix.ts";

type Offered = Pick<MissionOperations, "qaCrossBrowserStatus" | "qaCrossBrowserRun">;

/**
 * isInstalled is a function, so the search runs when somebody asks and not once at the start.
 */
interface Engine {
  isInstalled: () => boolean;
  hint: string;
  visit: VisitPage;
}

const engines: Record<CrossBrowserEngine, Engine> = {
  chromium: { isInstalled: () => findChromium() !== null, hint: "Install Chromium to check pages in it.", visit: visitInChromium },
  firefox: { isInstalled: () => findFirefox() !== null, hint: "Install Firefox to check pages in it too.", visit: visitInFirefox },
  webkit: {
    isInstalled: () => findWebKit() !== null,
    hint: process.platform === "linux"
      ? "For WebKit, which Safari is made of, install the packages webkit2gtk-driver and xvfb."
      : "WebKit, which Safari is made of, can be checked on Linux only.",
    visit: visitInWebKit,
  },
};

/** How a page fares in the browsers of this machine. */
export function crossBrowserFamily(surroundings: Omit<Surroundings, "profileFolder">): () => Offered {
  async function visit(engine: CrossBrowserEngine, url: string): Promise<CrossBrowserFinding> {
    const { isInstalled, hint, visit: visitPage } = engines[engine];
    if (!isInstalled()) return { engine, loaded: false, consoleErrors: [], error: hint };
    // Each visit gets a folder with a name of its own, so browsers that run at the same time never
    // share a profile.
    const profileFolder = await mkdtemp(join(tmpdir(), "daravor-visit-"));
    try {
      return { engine, ...(await visitPage(url, { ...surroundings, profileFolder })) };
    } catch (error) {
      return { engine, loaded: false, consoleErrors: [], error: reasonOf(error) };
    } finally {
      // A browser that is ending may still hold or write files, so the removal is tried again. Its
      // failure is swallowed, because an error thrown in finally would replace the finding.
      await rm(profileFolder, { recursive: true, force: true, maxRetries: 5 }).catch(() => {});
    }
  }

  const operations: Offered = {
    qaCrossBrowserStatus: async () => {
      const status = (engine: CrossBrowserEngine) => {
        const { isInstalled, hint } = engines[engine];
        return isInstalled() ? { installed: true } : { installed: false, hint };
      };
      return { engines: { chromium: status("chromium"), firefox: status("firefox"), webkit: status("webkit") } };
    },
    qaCrossBrowserRun: ({ url, engines: wanted }) => outcomeOf(async () => {
      const address = parseWebAddress(url)?.href;
      const refusal = address ? checkNavigationBlocklist(url) : "That is no address of a web page.";
      if (!address || refusal) throw new Error(refusal ?? "");
      // An engine named twice is visited once: ["firefox", "firefox"] gives one finding. A browser
      // that fails resolves to a finding too, so Promise.all doesn't give up on the rest.
      const findings = await Promise.all([...new Set(wanted)].map((engine) => visit(engine, address)));
      return { ...writeMatrix(findings), findings };
    }),
  };
  return () => operations;
}
