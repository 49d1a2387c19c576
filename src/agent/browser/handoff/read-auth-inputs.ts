/*
 * Looks through the page for password fields, code fields and consent buttons that can be seen,
 * and collects the frame addresses and cookie names beside them. As it runs in the page, it uses
 * nothing but its own constants and the page's globals.
 */
import type { AuthInputProbe } from "./auto-resume.ts";

/** Runs in the page: what it still wants from the owner himself. */
export function readAuthInputs(): Omit<AuthInputProbe, "navigatedAfterTakeover"> & { frameUrls: string[]; cookieNames: string[] } {
  // The height leaves out fields that are rendered but squeezed to a line.
  const visible = (selector: string) => [...document.querySelectorAll(selector)].filter((element) => {
    return element.checkVisibility({ opacityProperty: true, visibilityProperty: true }) && element.getBoundingClientRect().height > 2;
  });
  // Short words need a border: "user_pin" matches, "shipping" doesn't.
  const codeField = /one-time-code|(?:^|[^a-z])(?:t?otp|mfa|2fa|(?:otc|pin|tan)(?![a-z]))|(?:verification|two[-_]?factor)[-_]?code/i;
  // Not those of cookie notices: "Allow all".
  const consent = /^(?:allow(?: access)?|authorize(?: [\w .-]{1,60})?|grant access|approve sign[- ]?in)$/i;
  let cookies = "";
  try {
    cookies = document.cookie;
  } catch {
    // A sandboxed page has none.
  }
  return {
    url: location.href,
    hasVisiblePasswordInput: visible("input[type=password]").length > 0,
    hasVisibleOtpOrMfaInput: visible("input").some((field) => {
      return codeField.test(["autocomplete", "name", "id"].map((name) => field.getAttribute(name) ?? "").join(" "));
    }),
    hasVisibleConsentButton: visible("button, input[type=submit], [role=button]").some((button) => {
      // A submit input has no text of its own, so its value stands in.
      return consent.test((button.textContent || button.getAttribute("value") || "").trim());
    }),
    frameUrls: visible("iframe").map((frame) => (frame as HTMLIFrameElement).src),
    cookieNames: cookies.split(";").map((cookie) => cookie.split("=", 1).join("").trim()).filter(Boolean),
  };
}
