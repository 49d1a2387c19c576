import { isChallengePage, isHumanCheck } from "#common/net/challenge-wall.ts";
import { isSignInAddress } from "#common/net/sign-in-address.ts";
import { phrasePattern } from "#common/text/phrase-pattern.ts";

/** Wherever it stands in an address: nothing is lost where a page of settings teaches nothing. */
const wallPath = /\/(?:auth(?:enticate)?|oauth|sso|checkpoint|two_step_verification|2fa|mfa|captcha|challenge)\b/i;
const wallWords = phrasePattern(
  "cloudflare", "turnstile", "recaptcha", "hcaptcha", "sign in", "log in",
  "two-factor", "2fa", "verification code", "cookie consent", "accept all cookies", "404 not found", "502 bad gateway",
);

interface PageSigns {
  url: string;
  pageTitle?: string;
  summaryOrDomSnippet?: string;
}

/** A page for signing in, proving to be human or consenting, or an error: it says nothing of how the site works. */
export function isAuthOrChallengeWall({ url, pageTitle = "", summaryOrDomSnippet = "" }: PageSigns): boolean {
  const words = `${pageTitle} ${summaryOrDomSnippet}`;
  return isSignInAddress(url) || wallPath.test(url) || isChallengePage({ url, title: pageTitle }) || isHumanCheck(words) || wallWords.test(words);
}
