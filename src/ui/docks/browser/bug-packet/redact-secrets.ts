/** Of all starts of a token in one word only the first is tried: later ones end at the same dots. */
const webToken = /eyJ(?<!eyJ[\w-]*?eyJ)[\w-]{10,}\.[\w-]{10,}\.[\w-]{10,}/g;

/** Takes keys and tokens out of a text, by fixed marks. */
export function redactSecrets(text: unknown): string {
  return String(text ?? "")
    .replace(/\b(bearer\s+)[\w.~+/-]+=*/gi, "$1[REDACTED]")
    .replace(/\b(?:sk-[A-Za-z\d]{16,}|ghp_[A-Za-z\d]{20,}|AIza[\w-]{25,})\b/g, "[REDACTED_KEY]")
    .replace(webToken, "[REDACTED_JWT]")
    .replace(/([?&](?:token|key|api_key|apikey|secret|password|auth|session)=)[^&\s]+/gi, "$1[REDACTED]");
}
