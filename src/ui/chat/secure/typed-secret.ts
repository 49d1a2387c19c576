import { providerKeyPattern } from "#common/guards/data-safety/scrub-sensitive-text.ts";
import { anyVariable, secretNames } from "#common/vault/secret-names.ts";
import { being, findSignInName, findSpokenPassword, withoutSpokenPasswords, type SpokenPassword } from "#common/vault/spoken-password.ts";

export interface TypedSecretDetection {
  mode: "api_key" | "login" | "2fa";
  secret: string;
  /** For keys: the name of the environment variable. */
  envKey?: string;
  username?: string;
  /** What the owner typed, without the secret. */
  strippedText: string;
}

/** What a provider's published keys look like, and the variable that programs read them from. */
const keyShapes = [
  // Before those of OpenAI, which begin alike.
  { shape: /sk-ant-[\w-]{20,}/, envKey: "ANTHROPIC_API_KEY" },
  { shape: /sk-or-[\w-]{20,}/, envKey: "OPENROUTER_API_KEY" },
  { shape: /sk-[\w-]{20,}/, envKey: "OPENAI_API_KEY" },
  { shape: /gsk_[A-Za-z0-9]{20,}\b/, envKey: "GROQ_API_KEY" },
  { shape: /[sr]k_live_[A-Za-z0-9]{16,}\b/, envKey: "STRIPE_SECRET_KEY" },
  { shape: /AIza[\w-]{30,}/, envKey: "GEMINI_API_KEY" },
  { shape: /ghp_[A-Za-z0-9]{25,}\b/, envKey: "GITHUB_TOKEN" },
  { shape: /xox[abprs]-[A-Za-z0-9-]{16,}/, envKey: anyVariable },
  { shape: /KEY[\w-]{24,}/, envKey: anyVariable },
];
const anyKey = new RegExp(`\\b(?:${keyShapes.map(({ shape }) => `(${shape.source})`).join("|")})|${providerKeyPattern}`, "g");
/** "KEY_DERIVATION_ITERATIONS_DEFAULT", "sk-folding-cube-spinner" */
const plainName = /^(?:[A-Z_-]+|[a-z-]+)$/;

const accountName = "(?:user(?:name)?|account|login|benutzer(?:name)?|konto|usuario|utilisateur|utente|gebruiker)";
/** "email is ann@shop.test", "user is ann, password …", "as ann@shop.test", "user ann, password …", "ann@shop.test password …"; whom to e-mail is another matter. */
const userPhrase = new RegExp(
  `(?:(?:username|email|login)\\s+is|username\\s+\\p{L}{1,20}\\s+is|(?:${accountName}|e-?mail)\\s+(?:${being})(?=\\s+[^\\s,;]{1,80}(?:@|[\\s,;]\\s*(?:\\p{L}+\\s+){0,2}(?:${secretNames.password})))|(?:user|email)\\s*[:=]|\\b(?:as|${accountName})(?=\\s+\\S{1,80}@)|\\be-?mail(?=\\s+\\S{1,80}@\\S{1,80}[\\s,;/]+(?:\\p{L}+\\s+){0,2}(?:${secretNames.password}))`
    + `|\\buser(?:name)?(?=\\s+[^\\s,;]{1,80}[,;]\\s*(?:\\p{L}+\\s+)?(?:${secretNames.password})|\\s+(?!(?:and|id|name|or|und)\\s)[^\\s,;]{1,80}\\s+(?:${secretNames.password}))`
    + `|(?<![^\\s(,;:])(?=[^\\s,;@(]{1,80}@[^\\s,;]{1,80}[\\s,;/]+(?:${secretNames.password})))\\s*([^\\s,;]+)`,
  "iu",
);

/** "Log in with ana@shop.test and the password …": it is hers, but not that of whom a letter goes to. */
const addressBefore = /(?<![^\s(,:"'])(?<!(?<!\p{L})(?:an|for|für|para|pour|to|à)\s{1,3})[^\s(,;:@"']{1,80}@[\w-]{1,60}(?:\.[\w-]{1,60}){1,4}/giu;
/** "ana, password is …", but neither "Hello, my password is …" nor "shop.test, password …" */
const loneName = /^\s*(?!\S{1,80}\.\p{L}{2,20}\s*[,/])([\p{Ll}\d][^\s,;:/]{0,39})\s*[,/]\s*(?:(?:and|my|the|with)\s+){0,3}$/u;
/** As much as is looked at before a password. */
const longestSentence = 200;

/** Stands in the message for the key that went to the vault. */
export function vaultPlaceholder(envKey: string): string {
  return `[🔒 Vault Key: ${envKey}]`;
}

/** The first key or password that stands in a text. */
export function detectTypedSecret(text: string): TypedSecretDetection | null {
  const typed = text.trim();
  const [key, ...shapes] = [...typed.matchAll(anyKey)].find(([name]) => !plainName.test(name)) ?? [];
  if (key) {
    const envKey = keyShapes[shapes.findIndex(Boolean)]?.envKey ?? anyVariable;
    return { mode: "api_key", secret: key, envKey, strippedText: replaceFirst(typed, key, vaultPlaceholder(envKey)) };
  }
  const spoken = findSpokenPassword(typed);
  if (!spoken) return null;
  const [namePhrase = "", named] = userPhrase.exec(typed) ?? [];
  const username = named ?? nameBefore(typed, spoken);
  const strippedText = replaceFirst(replaceFirst(typed, spoken.phrase, ""), namePhrase, "");
  return { mode: "login", secret: spoken.password, ...(username && { username }), strippedText };
}

function nameBefore(typed: string, { phrase, start }: SpokenPassword): string {
  const before = typed.slice(0, typed.indexOf(phrase));
  return findSignInName(before) || (loneName.exec(before)?.[1] ?? addressIn(typed.slice(Math.max(0, start - longestSentence), start)));
}

function addressIn(before: string): string {
  const [sentence = ""] = before.split(/[.!?]\s|\n/).slice(-1);
  return sentence.match(addressBefore)?.at(-1) ?? "";
}

/** What is left to send of a text once its secret is in the vault. `rest` belongs to a password that was found only in part. "" where there was no more to it. */
export function withoutSavedSecret(text: string, { mode, secret, strippedText }: TypedSecretDetection, rest: string): string {
  const left = strippedText.replace(rest, "").trim();
  if (!/[\p{L}\p{N}]/u.test(left)) return "";
  if (mode === "api_key") return left;
  // Whom it is for stays in its place, or the sentence would say nothing any more.
  const start = findSpokenPassword(text)?.start ?? text.indexOf(secret);
  const behind = text.slice(start + secret.length);
  return `${text.slice(0, start)}•••${rest ? behind.replace(rest, "").replace(/^\s+(?=[\s,;.)])/, "") : behind}`;
}

/** For what outlasts the page, such as a kept draft. */
export function withoutTypedSecrets(text: string): string {
  return withoutSpokenPasswords(text.replace(anyKey, (key) => (plainName.test(key) ? key : "•••")));
}

/** A pattern would read "$&" in the replacement as more than text. */
function replaceFirst(text: string, part: string, replacement: string): string {
  return text.replace(part, () => replacement).trim();
}
