import { doneByButton } from "#common/guards/approvals/changing-verbs.ts";
import { checkMandatoryApprovalLock } from "#common/guards/approvals/mandatory-approval-lock.ts";
import { checkMutationVoiceApproval } from "#common/guards/approvals/mutation-approval.ts";
import { asRead } from "#common/text/as-read.ts";
import { factsOfTool } from "#common/tools/all-tools.ts";
import { checkScopeLockUrl } from "#conversation/limits/scope-lock-check.ts";
import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import { vaultHandleIn } from "../../vault/vault-handle.ts";
import { leavesSite, pressOf } from "./element-guards.ts";
import type { PressedElement } from "../read-pressed.ts";
import type { Objection, StepFacts } from "./step-guards.ts";

const movingKeys = /^\s*(?:esc|escape|tab|home|end|pageup|pagedown)\s*$/i;

const change = new RegExp(`(?<![\\p{L}\\p{N}])${doneByButton}`, "iu");
/** Links also have the titles of articles, such as "Ten ways to save money". Those that begin like a command are longer than one. */
const isCommand = new RegExp(`^[^\\p{L}]*(?:(?:yes|now|please|permanently)[^\\p{L}]+)*${doneByButton}\\S*(?:\\s+\\S+){0,5}$`, "iu");

const onward = "(?:(?:go to|show|see|view|load|read) )?(?:next|previous|prev|older|newer|first|last|more|less|all)(?: [\\p{L}\\p{N}]+){0,2}";
const lookingUp = "(?:search|find|filter|sort)(?: \\p{L}+){0,3}";
const paging = new RegExp(`^[‹›«»<>←→▶◀❮❯ ]*(?:${onward}|${lookingUp}|(?:go to )?page \\d+)?[‹›«»<>←→▶◀❮❯ .…]*$`, "iu");
const pageNumber = new RegExp(`^\\d+$|${paging.source}`, "iu");
const sorting = /^(?:sort|filter)\b|\bper page\b/i;

const away = "close(?: (?:this )?(?:dialog|window|banner|message|popup|modal))?|dismiss|cancel|no,? thanks|not now|(?:maybe )?later|got it|[x×✕✖╳]";
const cookieAnswer =
  "ok(?:ay)?|(?:i )?agree|(?:accept|allow|reject|decline|refuse|deny)(?: (?:all|only|the|necessary|essential|optional|cookies|and|close))*|"
  + "(?:only )?(?:necessary|essential)(?: cookies)?(?: only)?|"
  + "(?:(?:alle|alles|cookies|nur (?:notwendige|erforderliche)) ){0,2}(?:akzeptieren|ablehnen|annehmen|erlauben|zulassen|zustimmen)|nur (?:notwendige|erforderliche)(?: cookies)?|"
  + "(?:tout )?(?:accepter|refuser)|(?:aceptar|rechazar|aceitar|rejeitar)(?: (?:todo|todas|todos|tudo))?|(?:accetta|rifiuta)(?: tutt[io])?|(?:alles )?(?:accepteren|weigeren)";
/** What only takes away something that lies over the page. */
const closing = { dialog: new RegExp(`^(?:${away})$`, "i"), cookies: new RegExp(`^(?:${away}|${cookieAnswer})$`, "i") };

/** The names of a button: its text, and what it is called for those who can't see it. */
function isCalled({ button }: PressedElement, pattern: RegExp): boolean {
  return button !== "" && asRead(button).split(" · ").every((name) => pattern.test(name.trim()));
}

/** Whether a press only takes away what lies over the page. */
export function onlyCloses(element: PressedElement): boolean {
  return (element.place === "dialog" || element.place === "cookies") && isCalled(element, closing[element.place]);
}

/** Plan mode changes nothing, wherever the agent is: a step in a page may only bring something to read. */
export function checkPlanMode(action: AgentAction, facts: StepFacts): Objection | null {
  const { tool } = action;
  if (facts.executionMode !== "plan" || factsOfTool(tool)?.effect === "reads") return null;
  // Where the owner has drawn a border, it stays inside.
  if (onlyShows(action, facts) && checkScopeLockUrl(facts.currentUrl, facts.scopeLock).allowed) return null;
  const words = facts.element.button || facts.element.label;
  const step = words ? `"${tool}" on "${escapeOutsideText(words.slice(0, 80))}"` : `"${tool}"`;
  const text = `🚫 Plan mode is on: ${step} was not run, because it can change something. Read and plan. The owner switches to act mode by typing /act, or does this step himself in the page.`;
  return { kind: "refuse", text };
}

/** Whether a step in a page only brings something to read. */
export function onlyShows(action: AgentAction, facts: StepFacts): boolean {
  const press = pressOf(action);
  if (!press) return action.tool === "press_key" && movingKeys.test(actionText(action, "key", "text", "target"));
  const { button, label, use, place, isSecretField } = facts.element;
  if (use === "unread") return true;
  if (isSecretField || vaultHandleIn(action)) return false;
  const names = asRead(button || label).split(" · ");
  if (use === "opener" || onlyCloses(facts.element)) return true;
  if (use === "link") return leavesSite(facts) || !names.some((name) => isCommand.test(name));
  if (use === "form" || (button !== "" && names.some(isCalledLikeChange))) return false;
  return use === "search" || (press === "choose" ? sorting.test(label) : isCalled(facts.element, place === "pages" ? pageNumber : paging));
}

/** Of the words on a button. */
function isCalledLikeChange(name: string): boolean {
  return change.test(name) || checkMandatoryApprovalLock(name).blocked || checkMutationVoiceApproval(name, "").requiresVoiceApproval;
}
