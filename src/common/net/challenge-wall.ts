import { phrasePattern } from "../text/phrase-pattern.ts";
import { hostOf, parseWebAddress } from "./address.ts";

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

/** Titles and addresses of pages that want to see a human. Short titles count only when nothing else stands there. */
const challengePage = new RegExp(
  "^(?:just a moment|security check|human verification|robot or human|are you a robot)[.…!?]*$|attention required! \\| cloudflare|"
    + "(?:verify|prove|confirm) (?:that )?you(?: are|['’]re) (?:a )?human|__cf_chl_|challenges\\.cloudflare\\.com|"
    + "facebook\\.com/(?:checkpoint|two_step_verification)",
  "i",
);
const humanCheck = /(?:verify|prove|confirm) (?:that )?you(?: are|['’]re) (?:a )?human|\bi(?:['’]?m| am) (?:not a robot|(?:a )?human)\b|are you (?:a )?(?:robot|human)/i;
/** Nothing but the check stands there. */
const longestCheck = 600;
const loginPath = /\/(?:log-?in|sign-?in|auth|sso|session\/new)(?![a-z])/i;
const loginTitle = phrasePattern("log\\s*in", "sign\\s*in");

/** Whether the agent has to wait for the owner, because a site doubts that it is a person. */
export function checkChallengeWallPause(signs: ChallengeSigns): ChallengeWallVerdict {
  const { url, title, bodyText, isFullPageChallenge, hasEmbeddedTurnstile } = signs;
  const isFullChallengeWall = isFullPageChallenge
    || challengePage.test(url)
    || challengePage.test(title.trim())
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

/** The words of a box or a page by which a site wants to tell people from programs. */
export function isHumanCheck(text: string): boolean {
  return humanCheck.test(text);
}

function isLoginAddress(url: string): boolean {
  const address = parseWebAddress(url);
  if (!address) return loginPath.test(url);
  const isCloudflare = /(?:^|\.)cloudflare\.com$/.test(hostOf(address));
  return loginPath.test(address.pathname) || (isCloudflare && /login/i.test(address.pathname));
}
