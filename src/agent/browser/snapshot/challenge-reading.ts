/*
 * Deals with pages that check whether a person is there: it waits briefly for the check to pass,
 * and otherwise produces a text that tells the model to hold back. `readChallengeScreen` polls the
 * state of the docked tab, while `readSecurityBlock` judges a page that has already been read and
 * covers Chrome mode as well. `refuseOnChallenge` guards the acting tools and gives a fresh
 * reading in place of the step. From these three, null means that nothing stands in the way. The
 * first two share the tab's embedded-challenge mark: one clears it, the other sets it again.
 */
import { wishPattern } from "#common/guards/owner/owners-speech.ts";
import { checkChallengeWallPause } from "#common/net/challenge-wall.ts";
import { pause } from "#common/pause.ts";
import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import type { AgentAction } from "#conversation/protocol/agent-action.ts";
import { getLastRecordedUserPrompt, getTurnSessionId } from "#conversation/session/session-prompts.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";
import { describeElements, type PageReading } from "./page-reading.ts";
import { addressLabel, readingStart, textStart } from "./reading-marks.ts";
import { nameOfPage, wrapElementLines, wrapPageFacts, wrapPageText } from "./wrap-page-text.ts";

const lookEveryMs = 250;
/**
 * Tested before each pause, in steps of 250 ms: at 2000 ms there is one more pause, so a check
 * that stays is given up on after nine pauses, at 2250 ms.
 */
const longestLookMs = 2200;
const realChromeWish = wishPattern("open_real_chrome", "real (?:google )?chrome", "full browser", "external chrome");

/** Leaves a page alone that is checking whether a person is there. Null when it is through, or never was one. */
export async function readChallengeScreen(agent: DockedBrowserAgent): Promise<string | null> {
  // The polling below asks about the docked webview, so Chrome mode skips it. `readSecurityBlock`
  // has its own wording for that mode.
  if (agent.viewMode === "chrome") return null;
  // The last reading found a check within the page. Whether it is still there only the next one can tell.
  agent.markTabEmbeddedChallengeDetected(agent.activeTabId, false, agent.currentUrl);
  // A page without a challenge falls through at once, with no pause. One that clears itself in the
  // meantime ends the loop at the next look and is read as usual.
  for (let waited = 0; agent.isWebviewChallengeScreen(); waited += lookEveryMs) {
    if (waited >= longestLookMs) return describeCeasefire(agent);
    await pause(lookEveryMs);
  }
  return null;
}

/**
 * Steps that touch the page or look into it. Tools that aren't listed, such as `navigate`, pass
 * `refuseOnChallenge` even while a challenge is on screen.
 */
const actingTools = new Set([
  "click", "type", "select", "press_key", "scroll", "harvest_structured_web_data", "harvest_table", "watch_video", "inspect_devtools",
]);

/** What the model reads in place of a step in a page that wants to see a person; null where nothing speaks against it. */
export async function refuseOnChallenge(agent: DockedBrowserAgent, { tool }: AgentAction): Promise<string | null> {
  if (!actingTools.has(tool) || !agent.isWebviewChallengeScreen()) return null;
  // Reading takes time, in which the check may pass. So the state is asked for again afterwards:
  // if the challenge has gone, the reading is dropped and the step goes ahead.
  const reading = await agent.readPageSnapshot();
  return agent.isWebviewChallengeScreen() ? reading : null;
}

/**
 * Describes the challenge from the tab's title and address alone, without reading the page's
 * elements or text.
 */
export async function describeCeasefire(agent: DockedBrowserAgent): Promise<string> {
  const view = agent.getActiveWebview();
  // The live title comes first, then the one the agent remembers, then a fixed phrase if both are
  // empty. It comes from the page and stands outside the wrapped blocks, so it is escaped.
  const title = escapeOutsideText(nameOfPage(view?.getTitle() || agent.currentTitle) || "Just a moment...");
  const url = view?.getURL() || agent.currentUrl;
  // Awaited before the text is built, because the text tells the model that a screenshot is
  // attached. It is taken without badges, as the text also says.
  await agent.captureSetOfMarkScreenshotForVision({ cleanNoBadges: true });
  return [
    readingStart,
    `[🛡️ CLOUDFLARE / SECURITY CHALLENGE CEASEFIRE ACTIVE]: The active browser tab is currently displaying a security verification screen ("${title}" at ${url}).`,
    "• Vyra Bot has entered strict zero-footprint Ceasefire Mode (no DOM scripts, cursors, or Set-of-Mark badges injected so Cloudflare Turnstile can complete cleanly).",
    "• A clean live visual screenshot of the tab has been attached to this turn.",
    "• DO NOT refresh, reload, or re-navigate to this URL, and DO NOT undock or switch to external Chrome. Ask the user to click the verification checkbox once inside the docked browser (or wait a moment if it auto-clears), after which the cf_clearance cookie will persist for this company's isolated partition.",
  ].join("\n");
}

/** What the model reads of a page that lets nobody through without a check; null for other pages. */
export async function readSecurityBlock(agent: DockedBrowserAgent, page: PageReading): Promise<string | null> {
  const { url, text, isChallenge, hasOpenTurnstile } = page;
  // Of a form, such a check is only one field: the owner ticks it, and the agent fills in the others.
  const isForm = page.elements.some(({ line }) => /^#\d+ textbox/.test(line));
  // With a numbered text field on the page, such as `#4 textbox "Email"`, the body text is
  // withheld, and the verdict has to rest on the address, the title and the two flags. A line like
  // `#4 button "Email"` doesn't count as a form.
  const verdict = checkChallengeWallPause({
    url, title: page.title, bodyText: isForm ? "" : text, isFullPageChallenge: isChallenge, hasEmbeddedTurnstile: hasOpenTurnstile,
  });
  const isInChrome = agent.viewMode === "chrome";
  if (!verdict.shouldPause) return null;
  // The mark belongs to a docked tab, so Chrome mode leaves it alone. It stays until
  // `readChallengeScreen` clears it for a new look.
  if (!isInChrome) agent.markTabEmbeddedChallengeDetected(agent.activeTabId, true, url);
  await agent.captureSetOfMarkScreenshotForVision({ cleanNoBadges: true });
  const title = escapeOutsideText(page.title);
  // The recorded prompt of the session stands in when the agent holds no prompt text of its own.
  const ownersWords = agent.lastUserPromptText || getLastRecordedUserPrompt(getTurnSessionId());
  // Once the page is in Chrome, the wish is already met. Leaving this true there would have the
  // headline ask for Chrome again.
  const isChromeWanted = !isInChrome && realChromeWish.test(ownersWords);
  // `composeSnapshot` passes the elements that its route list has already named. There is no route
  // list here, so the set is empty.
  const elements = describeElements(page, new Set());
  return [
    readingStart,
    headlineOf({ title, url, isInChrome, isChromeWanted, isLoginGate: verdict.isEmbeddedTurnstileLoginGate }),
    ...rulesOf(isInChrome, isChromeWanted),
    wrapPageFacts([`CURRENT PAGE TITLE: ${page.title}`], url),
    addressLabel + url,
    "--- INTERACTIVE ELEMENTS ON SCREEN ---",
    elements ? wrapElementLines(elements, url) : "(Challenge verification widget active — let user sign in / click checkbox if needed)",
    textStart,
    text ? wrapPageText(text, url) : "(Verification screen)",
  ].join("\n");
}

/**
 * What the headline depends on. `title` has to be escaped beforehand, since `headlineOf` puts it
 * into its text as it is.
 */
interface Block {
  title: string;
  url: string;
  isInChrome: boolean;
  isChromeWanted: boolean;
  isLoginGate: boolean;
}

/**
 * The order of the cases decides: an explicit wish for Chrome wins over a login gate, and a login
 * gate over the general notice. A docked login gate where the owner asked for Chrome therefore
 * yields `open_real_chrome`, not `ask_user`.
 */
function headlineOf({ title, url, isInChrome, isChromeWanted, isLoginGate }: Block): string {
  if (isChromeWanted) {
    return `[🌐 REAL CHROME REQUESTED OVER DOCKED TURNSTILE]: "${title}" (${url}) hit a Turnstile gate in the docked tab, and the user explicitly requested Real Google Chrome. Call <vyra_action>{"tool":"open_real_chrome","url":"${url}"}</vyra_action> (with accountEmail if specified) right now so Real Chrome opens cleanly while the docked browser remains open concurrently.`;
  }
  if (isLoginGate) {
    const where = isInChrome ? "Real Google Chrome" : "the docked browser";
    return `[🖐️ HUMAN CO-OP TAKEOVER REQUIRED — EMBEDDED TURNSTILE LOGIN GATE]: "${title}" (${url}) displays a Turnstile-protected login screen. Call <vyra_action>{"tool":"ask_user","question":"Please complete the one-time sign-in and verification checkbox in ${where} (${url}), then tell me to continue."}</vyra_action> so the user can sign in once cleanly (session cookies will persist in this partition).`;
  }
  return `[🛡️ CLOUDFLARE / SECURITY CHALLENGE CEASEFIRE ACTIVE]: "${title}" (${url}) is displaying a verification challenge.`;
}

/**
 * Gives two lines in each case, to follow the headline. Chrome mode is tested first, and only the
 * last case, a docked tab without a wish for Chrome, forbids switching to it.
 */
function rulesOf(isInChrome: boolean, isChromeWanted: boolean): [string, string] {
  // Has no full stop, so that a case can either end the sentence here or carry it on.
  const calm = "• DO NOT refresh, reload, or re-navigate in a loop";
  if (isInChrome) return ["• Pause cleanly in Real Google Chrome with zero DOM interference so verification can succeed cleanly.", `${calm}.`];
  if (isChromeWanted) return ["• Proceed directly with open_real_chrome as requested by the user.", `${calm}.`];
  return [
    "• Vyra Bot is keeping this tab docked in the built-in browser with zero DOM interference so verification can succeed cleanly.",
    `${calm}, and DO NOT switch to external Chrome.`,
  ];
}
