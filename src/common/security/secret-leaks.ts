import { checksumOf } from "../text/checksum.ts";
import type { SecurityFinding } from "../operations/studio-operations.ts";

interface SecretLeakRule {
  id: string;
  title: string;
  category: "client_secret_leak" | "public_env_exposure";
  /** Of one line. Its group, where it has one, is the secret itself. */
  pattern: RegExp;
  /** What a program, or the reader, puts something else in place of. */
  placeholder?: RegExp;
  remediation: string;
}

/** No key that was made by chance reads like this. */
export const standsForKey = /example|your[-_]|(.)\1{7,}/i;
/** "${password}", "$DB_PASSWORD", "<password>", "****". What names a usual value beside the variable holds a secret again. */
const standsForPassword = /^(?:\$\{(?:[^}"'`:|?-]|\[["'][\w.-]+["']\])*\}|\$[A-Z_][A-Z\d_]*|\{+[\w.]*\}+|<[\w-]+>|%\(?\w+\)?[s%]|(.)\1+)$/;

/** A whole word. */
function word(pattern: string): RegExp {
  return new RegExp(`(?<![\\w-])${pattern}(?![\\w-])`, "g");
}

const rules: readonly SecretLeakRule[] = [
  {
    id: "google_api_key", title: "Raw Google / Gemini API Key Detected", category: "client_secret_leak", pattern: word("AIza[\\w-]{20,}"), placeholder: standsForKey,
    remediation: "Move the key to a server-side environment or to the desktop program's encrypted vault. Never hard-code it in source or client bundles.",
  },
  {
    id: "anthropic_api_key", title: "Raw Anthropic Claude API Key Detected", category: "client_secret_leak", pattern: word("sk-ant-[\\w-]{20,}"), placeholder: standsForKey,
    remediation: "Remove Anthropic API key from source and inject strictly via server-side environment secrets.",
  },
  {
    id: "openai_or_stripe_secret", title: "Raw Secret API / Stripe Key Detected", category: "client_secret_leak",
    pattern: word("(?:sk_live_|sk_test_|rk_live_|whsec_|sk-proj-)[\\w-]{16,}"), placeholder: standsForKey,
    remediation: "Rotate compromised secret immediately and store exclusively in server/Cloudflare Worker Secrets.",
  },
  {
    id: "github_pat", title: "Raw GitHub Personal Access Token Detected", category: "client_secret_leak", pattern: word("(?:gh[pous]_|github_pat_)\\w{20,}"), placeholder: standsForKey,
    remediation: "Revoke token and keep GitHub credentials exclusively in OS keychain or CI secrets.",
  },
  {
    id: "aws_access_key", title: "AWS Access Key ID Detected", category: "client_secret_leak", pattern: word("AKIA[A-Z\\d]{16}"), placeholder: standsForKey,
    remediation: "Remove AWS credentials from code and use IAM roles or encrypted backend secrets.",
  },
  {
    id: "credentialed_db_url", title: "Credentialed Database Connection URI Detected", category: "client_secret_leak",
    pattern: /\b(?:postgres(?:ql)?|mysql|mongodb(?:\+srv)?|redis):\/\/[^\s:@/]*:([^\s@/]{4,})@/gi, placeholder: standsForPassword,
    remediation: "Load database connection strings exclusively from server-only process.env.DATABASE_URL.",
  },
  {
    id: "private_key_block", title: "PEM Private Key Material Detected", category: "client_secret_leak",
    pattern: /-----BEGIN (?:(?:RSA|EC|OPENSSH|DSA) )?PRIVATE KEY-----/g,
    remediation: "Delete private key from repository and rotate keypair immediately.",
  },
  {
    id: "public_bundle_secret_env", title: "Sensitive Secret Exposed via VITE_ / NEXT_PUBLIC_ Prefix", category: "public_env_exposure",
    pattern:
      /\b(?:VITE_|NEXT_PUBLIC_)(?=[A-Z\d_]*(?:SECRET|PRIVATE|SERVICE_ROLE|DB_URL|DATABASE_URL|ADMIN_KEY|PASSWORD|OPENAI_KEY|GEMINI_API_KEY|CLAUDE_API_KEY))[A-Z\d_]+\b/g,
    remediation: "Variables with these prefixes are written into the public browser bundle. Remove the public prefix and let a server of yours make the call.",
  },
];

const standsForOne = /REDACTED|EXAMPLE_KEY|YOUR_KEY_HERE|PLACEHOLDER/i;

/** The secrets that a file shows, each kind once. `dismissed` are the marks of those that the owner knows of. */
export function scanTextForSecretLeaks(filePath: string, text: string, dismissed: ReadonlySet<string> = new Set()): SecurityFinding[] {
  const source = filePath.replaceAll("\\", "/");
  if (!source || !text) return [];
  const lines = text.split(/\r?\n/).map((line) => (standsForOne.test(line) ? "" : line));
  return rules.flatMap(({ id, title, category, pattern, placeholder, remediation }) => {
    const showsSecret = (line: string) => [...line.matchAll(pattern)].some(([whole, secret = whole]) => !placeholder?.test(secret));
    const markOf = (line: string) => `${id}:${source}:${checksumOf(line.trim())}`;
    const line = lines.findIndex((some) => showsSecret(some) && !dismissed.has(markOf(some))) + 1;
    if (line === 0) return [];
    return [{
      id: `sec_${id}_${source}_${line}`, mark: markOf(lines[line - 1] ?? ""), category, severity: "critical" as const, title, remediation, source, line,
      detail: `${source}:${line} matched ${id} guard.`,
      detectedAt: Date.now(),
    }];
  });
}
