import { replaceMatches } from "../../text/replace-matches.ts";
import { blankOrHyphen, hyphen, isEmployerNumber, isRoutingNumber, isSocialSecurityNumber } from "./identity-numbers.ts";
import { replacePaymentCards } from "./payment-card-number.ts";

type RedactedKind = "SECRET" | "BEARER" | "ENV_SECRET" | "SSN" | "EIN" | "ABA" | "CARD";

export interface ScrubResult {
  scrubbedText: string;
  /** Every occurrence counts, here and in the summary. */
  redactionCount: number;
  redactionSummary: Partial<Record<RedactedKind, number>>;
}

interface Pass {
  kind: RedactedKind;
  /** Its first group stays, its second goes. */
  pattern: RegExp;
  /** Gets a personal number without its separators. */
  isReal?: (value: string) => boolean;
}

const providerKeys = [
  "(?:sk|rk)_(?:live|test)_[A-Za-z0-9]{16,}",
  "sk-[\\w-]{18,}",
  "AIza[\\w-]{30,}",
  "gsk_[A-Za-z0-9]{20,}",
  // A voice service's.
  "sk_[a-f0-9]{40,}",
  "(?:xox[abeprs]|xapp)-[A-Za-z0-9-]{10,}",
  "gh[opusr]_[A-Za-z0-9]{20,}",
  "github_pat_\\w{20,}",
  "glpat-[\\w-]{16,}",
  // Of places for models, packages and e-mail.
  "(?:hf|npm)_[A-Za-z0-9]{30,}",
  "SG\\.[\\w-]{16,}\\.[\\w-]{30,}",
  // Only the first start in a word: later ones end at the same dots, and trying each of them takes minutes.
  "eyJ(?<!\\beyJ[\\w-]+?)[\\w-]{15,}\\.[\\w-]{15,}\\.[\\w-]{10,}",
];
/** Tells the key of a service by its looks. */
export const providerKeyPattern = `\\b(?:${providerKeys.join("|")})\\b`;
const environmentNames = [
  "DATABASE_URL", "DIRECT_URL", "STRIPE_SECRET_KEY", "OPENAI_API_KEY", "GEMINI_API_KEY", "ANTHROPIC_API_KEY",
  "SUPABASE_SERVICE_ROLE_KEY", "QBO_CLIENT_SECRET", "PLAID_SECRET", "TWILIO_AUTH_TOKEN",
];

/** With its lines, or as one text with "\\n". */
const privateKey = /()(-----BEGIN [A-Z ]{0,20}PRIVATE KEY-----(?:(?!-----BEGIN)[^]){40,8000}?-----END [A-Z ]{0,20}PRIVATE KEY-----)/g;

const passes: Pass[] = [
  { kind: "SECRET", pattern: privateKey },
  { kind: "SECRET", pattern: new RegExp(`\\b()(${providerKeys.join("|")})\\b`, "g") },
  { kind: "BEARER", pattern: /\b(bearer\s+)([\w.~+/-]{20,}=*)/gi },
  {
    kind: "ENV_SECRET",
    pattern: new RegExp(`\\b((?:${environmentNames.join("|")}) *= *["']?)([^\\s"']{8,})`, "gi"),
    isReal: (value) => !/^(?:\[REDACTED_|<|your_key_here$)/.test(value),
  },
  // Among hexadecimal digits and hyphens it is a piece of an identifier.
  { kind: "SSN", pattern: new RegExp(`(?<![\\da-f-])()(\\d{3}${hyphen}\\d{2}${hyphen}\\d{4})(?![\\da-f-])`, "gi"), isReal: isSocialSecurityNumber },
  {
    kind: "SSN",
    pattern: labelled(`\\d{3}${blankOrHyphen}?\\d{2}${blankOrHyphen}?\\d{4}`, "(?:taxpayer |emp |employee )?ssn", "social security(?: (?:no|num|number))?"),
    isReal: isSocialSecurityNumber,
  },
  {
    kind: "EIN",
    pattern: labelled(`\\d{2}${hyphen}?\\d{7}`, "f?ein", "employer (?:id|identification)", "(?:federal )?tax id", "tin"),
    isReal: isEmployerNumber,
  },
  // The head of a hunk in a diff holds line numbers: the first alternative passes over it.
  { kind: "EIN", pattern: new RegExp(`@@.*|(?<![\\w-])()(\\d{2}${hyphen}\\d{7})(?![\\w-])`, "g"), isReal: isEmployerNumber },
  {
    kind: "ABA",
    pattern: labelled(
      "\\d{9}",
      "(?:ach |bank )?routing(?: (?:no|num|number))?", "aba(?: (?:routing|no|num|number))?", "rtn", "transit (?:no|num|number)",
    ),
    isReal: isRoutingNumber,
  },
];

/** A number behind one of its labels. A blank in a label stands for any joint, also for none. */
function labelled(number: string, ...labels: string[]): RegExp {
  const label = labels.join("|").replaceAll(" ", "[\\s_-]*");
  return new RegExp(`(\\b(?:${label})\\b\\.?(?:["']?\\s*[:=]\\s*["']?|\\s*#\\s*|\\s+(?:is\\s+)?))(${number})\\b`, "gi");
}

/**
 * Puts a tag such as "[REDACTED_SSN_1]" in place of every secret and personal number. Within one text the same
 * value always gets the same tag.
 */
export function scrubSensitiveText(text: string | null | undefined): ScrubResult {
  const redactionSummary: ScrubResult["redactionSummary"] = {};
  const numbersOf = new Map<RedactedKind, Map<string, number>>();
  const tagFor = (kind: RedactedKind, value: string): string => {
    redactionSummary[kind] = (redactionSummary[kind] ?? 0) + 1;
    const numbers = numbersOf.get(kind) ?? new Map<string, number>();
    numbersOf.set(kind, numbers);
    const number = numbers.get(value) ?? numbers.size + 1;
    numbers.set(value, number);
    return `[REDACTED_${kind}_${number}]`;
  };

  let scrubbedText = typeof text === "string" ? text : "";
  for (const { kind, pattern, isReal = () => true } of passes) {
    scrubbedText = replaceMatches(scrubbedText, pattern, ([, label, written]) => {
      if (written === undefined) return null;
      const value = kind === "SSN" || kind === "EIN" ? written.replace(/\D/g, "") : written;
      return isReal(value) ? `${label}${tagFor(kind, value)}` : null;
    });
  }
  scrubbedText = replacePaymentCards(scrubbedText, (digits) => tagFor("CARD", digits));

  const redactionCount = Object.values(redactionSummary).reduce((sum, count) => sum + count, 0);
  return { scrubbedText, redactionCount, redactionSummary };
}
