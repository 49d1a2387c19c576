/**
 * Reads from the open document whether it asks for a password or a one-time code, which email it
 * shows and what its buttons say. The password and code signs are worked out first, because they
 * decide whether the page's text may be searched for an email.
 */
export interface AuthSigns {
  hasPasswordInput: boolean;
  has2faPrompt: boolean;
  email: string;
  /** What its buttons say. */
  buttons: string[];
}

/** Runs in the page. */
export function readAuthSigns(): AuthSigns {
  const findEmail = (text: string | null | undefined) => /[a-z0-9._%+-]{1,64}@[a-z0-9-]{1,63}(?:\.[a-z0-9-]{1,63})*\.[a-z]{2,24}/i.exec(text ?? "")?.[0] ?? "";
  const hasPasswordInput = document.querySelector("input[type=password]") !== null;
  // Only the beginning of the text is searched, so wording further down a long page doesn't count.
  const text = (document.body?.innerText ?? "").slice(0, 2400);
  const hasCodeField = document.querySelector("input[autocomplete=one-time-code]") !== null;
  const asksForCode = hasCodeField || /verification code|enter (?:the )?(?:\d+-digit )?code|authenticator|2-step verification|two[- ]step/i.test(text);
  // A password field takes precedence: a page with both is not reported as asking for a code.
  const has2faPrompt = asksForCode && !hasPasswordInput;

  const marked = document.querySelector("[data-identifier], [data-email]");
  const fields = document.querySelectorAll<HTMLInputElement>("input[type=email], input[autocomplete=username], input[name*=email i]");
  // Marked elements come first, then filled fields. Plain text is the last resort, and only on a
  // password or code page, since elsewhere an address may be a mere contact.
  const email = findEmail(marked?.getAttribute("data-identifier")) || findEmail(marked?.getAttribute("data-email"))
    || [...fields].map(({ value }) => findEmail(value)).find(Boolean)
    || (hasPasswordInput || has2faPrompt ? findEmail(text) : "");
  const buttons = [...document.querySelectorAll<HTMLElement>("button, input[type=submit]")].map((button) => (button.innerText || button.getAttribute("value") || "").trim());
  return { hasPasswordInput, has2faPrompt, email: email.toLowerCase(), buttons };
}
