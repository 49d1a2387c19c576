import { phrasePattern } from "../text/phrase-pattern.ts";
import { hostOf, parseWebAddress } from "./address.ts";
import { isSignInPage } from "./sign-in-address.ts";

interface ChallengeSigns {
  url: string;
  title: string;
  bodyText: string;
  /** The caller knows already that nothing but a challenge is shown. */
  isFullPageChallenge: boolean;
  hasEmbeddedTurnstile: boolean;
}

export interface ChallengeWallVerdict {
  shouldPause: boolean;
  isFullChallengeWall: boolean;
  /** The owner has to sign in once. */
  isEmbeddedTurnstileLoginGate: boolean;
  reason: string;
}

/** All that Cloudflare's page says in its title, in the browser's language. */
const waitingTitle = /^(?:just a moment|nur einen moment|un instant|un momento|um momento|een (?:moment|ogenblik)(?: geduld)?)[.…!?]*$/i;

/** Titles and addresses of pages that want to see a human. Short titles count only when nothing else stands there. */
const challengePage = new RegExp(
  "^(?:security check|human verification|robot or human|are you a robot)[.…!?]*$|attention required! \\| cloudflare|"
    + "(?:verify|prove|confirm) (?:that )?you(?: are|['’]re) (?:a )?human|__cf_chl_|challenges\\.cloudflare\\.com|"
    + "facebook\\.com/(?:checkpoint|two_step_verification)",
  "i",
);
const humanCheck = new RegExp(
  "(?:verify|prove|confirm) (?:that )?you(?: are|['’]?re) (?:a )?human|\\bi(?:['’]?m| am) (?:not a robot|(?:a )?human)\\b|are you (?:a )?(?:robot|human)|"
    + "ich bin kein roboter|dass (?:sie|du) (?:ein )?mensch (?:sind|bist)|je ne suis pas un robot|que vous êtes (?:bien )?(?:un )?(?:être )?humain|"
    + "no soy un robot|que (?:eres|es|é) (?:un )?(?:ser )?humano|non sono un robot|di essere (?:un )?(?:essere )?umano|não sou um robô|"
    + "ik ben geen robot|dat (?:u|je) (?:een )?mens bent",
  "i",
);
/** Nothing but the check stands there. */
const longestCheck = 600;
const loginTitle = phrasePattern("log\\s*in", "sign\\s*in");

/** Whether the agent has to wait for the owner, because a site doubts that it is a person. */
export function checkChallengeWallPause(signs: ChallengeSigns): ChallengeWallVerdict {
  const { url, title, bodyText, isFullPageChallenge, hasEmbeddedTurnstile } = signs;
  const isFullChallengeWall = isFullPageChallenge
    || isChallengePage({ url, title })
    || /checking if the site connection is secure/i.test(bodyText.slice(0, 1200))
    || (bodyText.trim().length < longestCheck && isHumanCheck(bodyText));
  const isEmbeddedTurnstileLoginGate = hasEmbeddedTurnstile && (isLoginAddress(url) || loginTitle.test(title));
  const found = { shouldPause: true, isFullChallengeWall, isEmbeddedTurnstileLoginGate };
  if (isFullChallengeWall) {
    return { ...found, reason: `Full-page Cloudflare / security challenge detected on ${url || title || "active tab"}` };
  }
  if (isEmbeddedTurnstileLoginGate) {
    return { ...found, reason: `Embedded Turnstile / verification widget detected on login gate (${url})` };
  }
  return { ...found, shouldPause: false, reason: "" };
}

/** Whether a page does nothing but look whether a person is there, as its title and address tell it. */
export function isChallengePage({ url, title }: Pick<ChallengeSigns, "url" | "title">): boolean {
  return [url, title.trim()].some((sign) => challengePage.test(sign) || waitingTitle.test(sign));
}

/** The words of a box or a page by which a site wants to tell people from programs. */
export function isHumanCheck(text: string): boolean {
  return humanCheck.test(text);
}

function isLoginAddress(url: string): boolean {
  const address = parseWebAddress(url);
  const isCloudflare = address !== null && /(?:^|\.)cloudflare\.com$/.test(hostOf(address));
  return isSignInPage(url) || (isCloudflare && /login/i.test(address.pathname));
}
