import { mkdir, open, readdir, readFile, stat } from "node:fs/promises";
import { join } from "node:path";
import { detectInjectionSignals } from "#common/guards/injection-signals.ts";
import type { OpenSkillEntry, SkillOperations } from "#common/operations/skill-operations.ts";
import { decodeText } from "#common/text/decode-text.ts";
import type { OperationFamily } from "../operations/operation-family.ts";
import { readSkillHead } from "./skill-head.ts";

/** A model reads it whole, with each prompt that it fits. */
const largestBytes = 40_000;
/** Enough for the name of one that is too long. */
const headBytes = 4000;

interface FoundSkill {
  entry: OpenSkillEntry;
  text: string;
}

/** Ways of working that the owner has collected: a folder each, with a SKILL.md that says how. */
export function skillFamily(folder: string): OperationFamily {
  const operations: SkillOperations = {
    skillsListL1: async () => ({ folder, skills: (await findSkills(folder)).map(({ entry }) => entry) }),
    async skillsLoadL2({ skillId }) {
      const found = (await findSkills(folder)).find(({ entry }) => entry.id === skillId && entry.staticScanPassed);
      return { skill: found ? { id: found.entry.id, bodyMarkdown: found.text } : null };
    },
  };
  return () => operations;
}

async function findSkills(folder: string): Promise<FoundSkill[]> {
  // The owner finds the place for them where the settings say.
  await mkdir(folder, { recursive: true }).catch(() => {});
  const names = await readdir(folder).catch(() => []);
  const found = await Promise.all(names.toSorted().filter((name) => !name.startsWith(".")).map((id) => findSkill(folder, id)));
  return found.filter((skill) => skill !== null);
}

/** Null for what is no folder. */
async function findSkill(folder: string, id: string): Promise<FoundSkill | null> {
  // The folder may be a link to where the owner keeps them.
  if (!(await stat(join(folder, id)).catch(() => null))?.isDirectory()) return null;
  // Windows hides the ".txt" that its editor has added.
  const names = (await readdir(join(folder, id)).catch(() => [])).filter((name) => /^skill\.md(?:\.txt)?$/i.test(name));
  const [name = "SKILL.md"] = names.toSorted((one, other) => one.length - other.length);
  const path = join(folder, id, name);
  const file = await stat(path).catch(() => null);
  if (!file?.isFile()) return describe(id, "", "There is no SKILL.md in its folder.");
  if (file.size > largestBytes) return describe(id, await readStart(path), `It is too long: ${Math.ceil(file.size / 1000)} kB of at most ${largestBytes / 1000}.`);
  const text = await readFile(path).then((bytes) => decodeText(bytes), () => null);
  if (text === null) return describe(id, "", "Its SKILL.md can't be read.");
  return describe(id, text, problemOf(text));
}

function problemOf(text: string): string {
  if (text.trim() === "") return "Its SKILL.md is empty.";
  if (/[\0\uFFFD]/.test(text)) return "Its SKILL.md is no text.";
  return detectInjectionSignals(text).length > 0 ? "It talks to the model as if it were you, or wants something kept from you." : "";
}

function describe(id: string, text: string, problem: string): FoundSkill {
  const { name, description, tags } = readSkillHead(text);
  return { entry: { id, name: name || id, description, tags, staticScanPassed: problem === "", problem }, text };
}

async function readStart(path: string): Promise<string> {
  const file = await open(path).catch(() => null);
  if (!file) return "";
  try {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(headBytes), 0, headBytes, 0);
    return buffer.toString("utf8", 0, bytesRead);
  } finally {
    await file.close();
  }
}
