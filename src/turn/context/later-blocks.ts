// Not built yet.

/*
 * What other rooms will tell the model. Each function has the name, arguments and answer of the one
 * that replaces it, and answers that there is nothing to tell.
 */

export interface OpenSkillEntry {
  id: string;
  name: string;
  description: string;
  tags: string[];
  /** Only skills that passed the shell's scan are shown or loaded. */
  staticScanPassed: boolean;
}

export interface LoadedOpenSkill {
  id: string;
  /** The whole SKILL.md. */
  bodyMarkdown: string;
}

interface OpenSkillOperations {
  /** Answers the list, or an object that holds it. */
  skillsListL1?: () => Promise<unknown>;
  /** Answers the skill, or an object that holds it. */
  skillsLoadL2?: (request: { skillId: string }) => Promise<unknown>;
}

/** The desktop shell's part in this; null without a shell. */
export function openSkillOperations(): OpenSkillOperations | null {
  return null;
}
