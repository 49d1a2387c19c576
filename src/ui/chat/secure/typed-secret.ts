import { replaceMatches } from "#common/text/replace-matches.ts";

export interface TypedSecretDetection {
  mode: "api_key" | "login";
  secret: string;
  /** For keys: the name of the environment variable. */
  envKey?: string;
  username?: string;
  /** What the owner typed, without the secret. */
  strippedText: string;
}

/** What a provider's published keys look like, and the variable that programs read them from. */
const keyShapes = [
  { shape: /sk-[\w-]{20,}/, envKey: "OPENAI_API_KEY" },
  { shape: /[sr]k_live_[A-Za-z0-9]{16,}\b/, envKey: "STRIPE_SECRET_KEY" },
  { shape: /AIza[\w-]{30,}/, envKey: "GEMINI_API_KEY" },
  { shape: /ghp_[A-Za-z0-9]{25,}\b/, envKey: "GITHUB_TOKEN" },
  { shape: /xox[abprs]-[A-Za-z0-9-]{16,}/, envKey: "API_SECRET_KEY" },
  { shape: /KEY[\w-]{24,}/, envKey: "API_SECRET_KEY" },
];
const anyKey = new RegExp(`\\b(?:${keyShapes.map(({ shape }) => `(${shape.source})`).join("|")})`, "g");
/** "KEY_DERIVATION_ITERATIONS_DEFAULT", "sk-folding-cube-spinner" */
const plainName = /^(?:[A-Z_-]+|[a-z-]+)$/;

const passwordPhrase = /(?:my\s+password(?:\s+(?:at|for|on|to)(?:\s+[^\s.:,;]{1,30}){1,4}?)?\s+is|(?:password|pass|pwd)\s*[:=])\s*([^\s,;]{4,})/dgi;
const userPhrase = /(?:(?:username|email|login)\s+is|(?:user|email)\s*[:=])\s*([^\s,;]+)/i;

/** What stands behind such a phrase in prose, code and logs, and is no password. */
const otherWords = [
  // "My password is still refused", "Password: where do I change it?"
  /^(?:already|always|being|just|must|never|only|should|still|what|when|where|which)\b(?![\w@#$%&*+-])/i,
  // "My password is wrong", but not "my password is correct horse battery"
  /^(?:correct|empty|expired|forgotten|incorrect|invalid|lost|missing|optional|required|right|saved|stored|valid|wrong)[.!?)]*(?=\s*(?:$|[,;]|(?:after|and|because|but|by|for|if|in|on|or|so|though|when)\b))/i,
  /^["'`]?(?:any|bool|boolean|char|false|nil|none|null|number|str|string|text|true|undefined|varchar)\b["'`]?(?![\w@#$%&*+-])/i,
  // "req.body.password", "process.env.DB_PASS", "$DB_PASS", "z.string()"
  /^["'`]?(?:(?:\S*[.[(]["'`]?|\$\{?)\w*(?:pass|password|pwd|secret|env|environ)\b|[\w.]+\(\))/i,
  // "</label>", "<password>", "****", "[FILTERED]"
  /^["'`]?(?:<\/?[a-z][\w-]*>|[*•.]{3}|\{+\w+\}|\[(?:filtered|hidden|redacted))/i,
  // "PWD=/home/ann/shop", "pass: 120ms"
  /^(?:(?:~|[a-z]:)?[\\/][\w.-]+[\\/]|[\d.]+(?:ms|s|%)(?!\S))/i,
];
/** As much of a text as the patterns above look at. */
const longestLook = 200;

/** Stands in the message for the key that went to the vault. */
export function vaultPlaceholder(envKey: string): string {
  return `[🔒 Vault Key: ${envKey}]`;
}

/** The first key or password that stands in a text. */
export function detectTypedSecret(text: string): TypedSecretDetection | null {
  const typed = text.trim();
  const [key, ...shapes] = find(typed, anyKey, ([name]) => !plainName.test(name)) ?? [];
  const envKey = keyShapes[shapes.findIndex(Boolean)]?.envKey;
  if (key && envKey) {
    return { mode: "api_key", secret: key, envKey, strippedText: replaceFirst(typed, key, vaultPlaceholder(envKey)) };
  }
  const [phrase, secret] = find(typed, passwordPhrase, isPassword) ?? [];
  if (!phrase || !secret) return null;
  const [namePhrase = "", username] = userPhrase.exec(typed) ?? [];
  const strippedText = replaceFirst(replaceFirst(typed, phrase, ""), namePhrase, "");
  return { mode: "login", secret, ...(username && { username }), strippedText };
}

/** For what outlasts the page, such as a kept draft. A password may have several words. */
export function withoutTypedSecrets(text: string): string {
  const lines = new RegExp(`${passwordPhrase.source}.*`, "dgi");
  return replaceMatches(text.replace(anyKey, (key) => (plainName.test(key) ? key : "•••")), lines, (found) => (isPassword(found) ? "•••" : null));
}

function find(text: string, pattern: RegExp, isMeant: (found: RegExpExecArray) => boolean): RegExpExecArray | undefined {
  for (const found of text.matchAll(pattern)) if (isMeant(found)) return found;
  return undefined;
}

function isPassword({ indices, input }: RegExpExecArray): boolean {
  const [start = 0] = indices?.[1] ?? [];
  const words = input.slice(start, start + longestLook);
  return !otherWords.some((pattern) => pattern.test(words));
}

/** A pattern would read "$&" in the replacement as more than text. */
function replaceFirst(text: string, part: string, replacement: string): string {
  return text.replace(part, () => replacement).trim();
}
