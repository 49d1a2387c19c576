/*
 * Sorts a prompt into one of four roles by trying three sets of phrases in a fixed order: coding,
 * directing, testing. The first that fits decides, and a prompt that fits none is browser work.
 * The facts about the project can turn what isn't coding into directing, or change how a coding
 * turn is carried out. Small talk detection relies on the result too, through isCodingOrDirector.
 */
import { wishPattern } from "../guards/owner/owners-speech.ts";
import { codingProgram } from "./coding-programs.ts";

export interface SessionRoleDecision {
  role: "standalone_coder" | "director" | "qa_tester" | "browser_operator";
  /**
   * True for qa_tester as well, despite the name; browser_operator is the one role without it.
   */
  isCodingOrDirector: boolean;
  /** Who the system playbooks and the cloud take the agent for. */
  playbookBotRole: "coder" | "supervisor" | "tester" | "general";
  cloudCodingExecutionMode: "standalone_coder" | "hybrid_autofix" | "director" | "assistant";
  shouldRunThreePlanPrecheck: boolean;
}

interface RoleFacts {
  directorQaEnabled?: boolean | undefined;
  /** How the active project has its code written. */
  configuredCodingMode?: string | undefined;
}

/**
 * Up to two words may stand between the article and the thing built, but no preposition: "build me
 * a small web page" fits, "make a list for the website" doesn't. What follows counts too: a
 * website "for my bakery" is code to write, one "for my wedding" or a "website account" isn't. A
 * "loyalty program" is no software either.
 */
const coderCue = wishPattern(
  "write (?:(?:the|some|a) )?code",
  "edit (?:(?:the|this) )?(?:file|code|src)",
  "fix (?:(?:this|the) )?(?:bug|error) in (?:the )?(?:code|src|tsx?|py|js)",
  "refactor (?:the )?(?:code|file|component|service)",
  "(?:build|code|create|develop|make|program|write) (?:(?:me|us) )?(?:an?|new|some|the) (?:(?!(?:at|for|from|in|of|on|that|to|with) )[\\w-]+ ){0,2}"
    + "(?:app|software|(?<!(?:bonus|diet|exercise|fitness|loyalty|rewards?|training|workout) )program|saas|website|web ?page|landing page|script|component)"
    + "(?! (?:account|company|list|login|store|team|for (?:(?:an?|my|our|the) )?(?:\\w+ )?(?:ad|call|concert|conference|event|festival|film|meeting|party|podcast|video|wedding|workshop)))",
  "compile_three_plans", "vyra[_-]?coder", "run_vyra_coder_milestone", "write_code_file", "apply_surgical_edit",
  "prisma schema", "database migration", "by yourself", `without ${codingProgram}`,
);
/**
 * Up to 40 characters may separate "ask" or "tell" from the coding program, within one sentence.
 * After "have" or "use" the program must follow directly. A phase needs a verb before it, so a
 * bare "phase 3" is no cue.
 */
const directorCue = wishPattern(
  "project director", "pure director", "director mode", "run director qa", "over the bridge",
  `(?:ask|send|dispatch|assign|hand off|tell)\\b[^.!?\\r\\n]{0,40}\\b${codingProgram}`,
  `(?:get|have|let|make|use) ${codingProgram}`,
  "ask_zerudoravoz_project", "direct_zerudoravoz",
  "(?:master|truth|architecture)(?:_|\\s*)plan", "3(?:-|\\s*)plans?", "three plans",
  "fix_ready", "audit (?:git )?diff", "(?:next|current) milestone",
  "(?:begin|build|continue with|do|finish|go on with|implement|start(?: with)?|test|verify|work on) (?:the (?:next|current) phase|phase \\d+)",
  "milestone \\d+", "director_report",
);
const qaCue = wishPattern(
  "run (?:visual |auto(?:-|\\s*))?qa", "visual qa", "playwright qa",
  "test all routes", "test localhost", "test the fix", "test for console errors",
  "mark_bug_verified", "send_bug_report",
);

/** Whether the turn writes code itself, directs outside coding agents, tests their work, or works in the browser. */
export function classifySessionRole(prompt: string, facts: RoleFacts = {}): SessionRoleDecision {
  // Has to come before the Director QA flag, which would otherwise claim coding prompts as well.
  if (coderCue.test(prompt)) {
    // Other configured modes have no effect here: the turn then runs as a plain standalone_coder.
    const isHybrid = facts.configuredCodingMode === "hybrid_autofix";
    return codingRole("standalone_coder", "coder", isHybrid ? "hybrid_autofix" : "standalone_coder");
  }
  // With the flag on, the tester's cues are never reached, so even "run auto-qa" goes to the
  // director.
  if (facts.directorQaEnabled || directorCue.test(prompt)) return codingRole("director", "supervisor", "director");
  // The tester has a role and a playbook of its own but shares the director's execution mode.
  if (qaCue.test(prompt)) return codingRole("qa_tester", "tester", "director");
  return {
    role: "browser_operator",
    isCodingOrDirector: false,
    playbookBotRole: "general",
    cloudCodingExecutionMode: "assistant",
    shouldRunThreePlanPrecheck: false,
  };
}

function codingRole(
  role: SessionRoleDecision["role"],
  playbookBotRole: SessionRoleDecision["playbookBotRole"],
  cloudCodingExecutionMode: SessionRoleDecision["cloudCodingExecutionMode"],
): SessionRoleDecision {
  return { role, isCodingOrDirector: true, playbookBotRole, cloudCodingExecutionMode, shouldRunThreePlanPrecheck: true };
}
