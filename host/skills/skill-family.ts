import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { detectInjectionSignals } from "#common/guards/injection-signals.ts";
import type { OpenSkillEntry, SkillOperations } from "#common/operations/skill-operations.ts";
import type { OperationFamily } from "../operations/operation-family.ts";

const longestSkill = 40_000;
const head = /^---\r?\n([^]*?)\r?\n---/;

interface FoundSkill {
  entry: OpenSkillEntry;
  text: string;
}

/** Ways of working that the owner has collected: a folder each, with a SKILL.md that says how. */
export function skillFamily(folder: string): OperationFamily {
  const operations: SkillOperations = {
    skillsListL1: async () => ({ skills: findSkills(folder).map(({ entry }) => entry) }),
    async skillsLoadL2({ skillId }) {
      const found = findSkills(folder).find(({ entry }) => entry.id === skillId && entry.staticScanPassed);
      return { skill: found ? { id: found.entry.id, bodyMarkdown: found.text } : null };
    },
  };
  return () => operations;
}

function findSkills(folder: string): FoundSkill[] {
  return namesIn(folder).flatMap((id) => {
    const text = read(join(folder, id, "SKILL.md"));
    return text ? [describe(id, text)] : [];
  });
}

function describe(id: string, text: string): FoundSkill {
  const fields = head.exec(text)?.[1] ?? "";
  const field = (name: string) => new RegExp(`^${name}:[ \\t]*["']?(.*?)["']?[ \\t]*$`, "m").exec(fields)?.[1] ?? "";
  const entry = {
    id, name: field("name") || id, description: field("description"),
    tags: field("tags").replace(/^\[|\]$/g, "").split(",").map((tag) => tag.trim()).filter(Boolean),
    staticScanPassed: text.length <= longestSkill && detectInjectionSignals(text).length === 0,
  };
  return { entry, text };
}

function namesIn(folder: string): string[] {
  try {
    return readdirSync(folder, { withFileTypes: true }).filter((entry) => entry.isDirectory()).map(({ name }) => name);
  } catch {
    return [];
  }
}

function read(path: string): string {
  try {
    return readFileSync(path, "utf8");
  } catch {
    return "";
  }
}
