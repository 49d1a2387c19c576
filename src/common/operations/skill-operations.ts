import { z } from "zod";
import type { ArgumentSchemas } from "./operation-types.ts";

/** A SKILL.md that the owner has put into the folder "skills" among the studio's data. */
export interface OpenSkillEntry {
  /** The name of its folder. */
  id: string;
  name: string;
  description: string;
  tags: string[];
  /** It can be used, and nothing in it tries to steer the agent. Only such skills are told to a model. */
  staticScanPassed: boolean;
  /** Why it isn't used, for the owner. */
  problem?: string;
}

export interface LoadedOpenSkill {
  id: string;
  /** The whole SKILL.md. */
  bodyMarkdown: string;
}

export interface SkillOperations {
  /** Also those that aren't used, and the folder that all of them stand in. */
  skillsListL1(): Promise<{ folder: string; skills: OpenSkillEntry[] }>;
  /** Null for one that isn't there, or hasn't passed. */
  skillsLoadL2(request: { skillId: string }): Promise<{ skill: LoadedOpenSkill | null }>;
}

export const skillArguments: ArgumentSchemas<SkillOperations> = {
  skillsListL1: z.tuple([]),
  skillsLoadL2: z.tuple([z.object({ skillId: z.string() })]),
};
