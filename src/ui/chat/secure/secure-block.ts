// Not built yet.

/** Called with every text before it is sent. True keeps it in the composer: it holds a secret, and the owner is asked first. */
export function holdsBackSecret(_text: string): boolean {
  return false;
}

/** Opens the form for a secret, as the composer's menu does. */
export function openSecureBlock(_mode: "api_key" | "login" | "2fa"): void {}
