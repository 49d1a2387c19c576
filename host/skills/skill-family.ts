import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { detectInjectionSignals } from "#common/guards/injection-signals.ts";
import type { OpenSkillEntry, SkillOperations } from "#common/operations/skill-operations.ts";
import type { OperationFamily } from "../operations/operation-family.ts";

const longestSkill = 40_000;
const head = /^---\r?\n([^]*?)\r?\n---/;

interface FoundSkill extends OpenSkillEntry {
  text: string;
}

/** Ways of working that the owner has collected: a folder each, with a SKILL.md that says how. */
export function skillFamily(folder: string): OperationFamily {
  const operations: SkillOperations = {
    skillsListL1: async () => ({ skills: findSkills(folder).map(({ text: _, ...entry }) => entry) }),
    async skillsLoadL2({ skillId }) {
      const found = findSkills(folder).find(({ id, staticScanPassed }) => id === skillId && staticScanPassed);
      return { skill: found ? { id: found.id, bodyMarkdown: found.text } : null };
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
  return {
    id, text, name: field("name") || id, description: field("description"),
    tags: field("tags").replace(/^\[|\]$/g, "").split(",").map((tag) => tag.trim()).filter(Boolean),
    staticScanPassed: text.length <= longestSkill && detectInjectionSignals(text).length === 0,
  };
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
