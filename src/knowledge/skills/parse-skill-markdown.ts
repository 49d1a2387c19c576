import { firstCharacters } from "#common/text/first-characters.ts";

/** How to work on one or several sites, in words alone. */
export interface DomainSkillPack {
  id: string;
  title: string;
  oneLineDescription: string;
  /** In lower case; never empty. */
  allowedDomains: string[];
  /** Without any, it holds for all pages. */
  allowedPathPrefixes?: string[];
  /** In lower case. */
  intentKeywords: string[];
  requireExplicitDomainIfUrlMismatch: boolean;
  instructionsMarkdown: string;
}

type ParsedSkill = { valid: true; skill: DomainSkillPack } | { valid: false; reason: string };

const longestDescription = 140;
export const longestInstructions = 1200;

const executable = [
  /<script\b/i, /javascript\s*:/i, /\beval\s*\(/i,
  /(?:```|~~~)[^\S\n]*(?:bash|sh|powershell|ps1|cmd|js|ts|python|py)(?![\w+#-])/i,
];

/** Reads a SKILL.md. Nothing in it may run anywhere. */
export function parseSkillMarkdown(markdown: string): ParsedSkill {
  const text = markdown.trim().replace(/\r\n/g, "\n");
  if (!text) return { valid: false, reason: "Empty SKILL.md content." };
  if (executable.some((pattern) => pattern.test(text))) {
    return { valid: false, reason: "Rejected executable code block in SKILL.md — Vyra Bot skills must be 100% declarative data-only Markdown." };
  }
  const [, head, body = ""] = /^---\n([^]*?)\n---\n([^]*)$/.exec(text) ?? [];
  if (head === undefined) return { valid: false, reason: "Missing YAML frontmatter header (--- ... ---)." };

  const value = (key: string) => head.split("\n").find((line) => line.startsWith(`${key}:`))?.slice(key.length + 1).trim() ?? "";
  const plain = (key: string) => value(key).replace(/[[\]"']/g, "");
  const list = (key: string) => plain(key).split(/[\s,]+/).filter(Boolean);
  const allowedDomains = list("domains").map((domain) => domain.toLowerCase());
  if (allowedDomains.length === 0) return { valid: false, reason: "Declarative SKILL.md must declare at least one `domains:` host." };
  const allowedPathPrefixes = list("paths");
  const id = value("id") || `skill_${Date.now()}`;
  const title = value("title") || id;
  return {
    valid: true,
    skill: {
      id,
      title,
      oneLineDescription: firstCharacters(value("description") || title, longestDescription),
      allowedDomains,
      ...(allowedPathPrefixes.length > 0 && { allowedPathPrefixes }),
      intentKeywords: plain("keywords").toLowerCase().split(",").map((word) => word.trim()).filter(Boolean),
      requireExplicitDomainIfUrlMismatch: true,
      instructionsMarkdown: firstCharacters(body.trim(), longestInstructions),
    },
  };
}
