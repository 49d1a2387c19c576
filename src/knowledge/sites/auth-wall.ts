import { phrasePattern } from "#common/text/phrase-pattern.ts";

const wallPath =
  /\/(?:login|sign[-_]?in|auth|oauth|sso|checkpoint|two_step_verification|2fa|mfa|captcha|challenge)\b/i;
const wallWords = phrasePattern(
  "just a moment", "attention required", "verify you are human", "cloudflare", "turnstile", "recaptcha", "hcaptcha", "sign in", "log in",
  "two-factor", "2fa", "verification code", "cookie consent", "accept all cookies", "404 not found", "502 bad gateway",
);

interface PageSigns {
  url: string;
  pageTitle?: string;
  summaryOrDomSnippet?: string;
}

/** A page for signing in, proving to be human or consenting, or an error: it says nothing of how the site works. */
export function isAuthOrChallengeWall({ url, pageTitle = "", summaryOrDomSnippet = "" }: PageSigns): boolean {
  return wallPath.test(url) || wallWords.test(`${pageTitle} ${summaryOrDomSnippet}`);
}
