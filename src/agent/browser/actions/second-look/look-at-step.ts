import type { HeldRequest } from "#common/operations/page-driver-operations.ts";
import { recallNotes } from "#common/search/recall-notes.ts";
import { lookAlikesIn } from "#common/text/look-alikes.ts";
import { oneLine } from "#common/text/one-line.ts";
import { isOfCompany } from "../../core/agent-memories.ts";
import type { PlacePicture } from "../../vision/place-picture.ts";
import { callIn, keepReadingCalls } from "../press/known-calls.ts";
import { costsMoney, sumsNamedBy } from "../guards/money-guard.ts";
import { linksBeside } from "../guards/free-address.ts";
import { keepOpening, openingOf } from "../guards/known-openings.ts";
import { isWantedSite } from "../guards/seen-sites.ts";
import { isNewForm } from "../guards/sign-in-form.ts";
import type { StepFacts } from "../guards/step-guards.ts";
import { wantedAddress } from "../guards/wanted-address.ts";
import { noteTerms } from "../press/opening-terms.ts";
import { pressesButton } from "../press/press-of-step.ts";
import type { ToolStep } from "../tool-step.ts";
import { originKeyOf } from "#conversation/limits/lease-origins.ts";
import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import { deedOf } from "./deed-of-step.ts";
import type { Entry } from "./found-entries.ts";
import { readPlaceNow } from "./place-now.ts";
import { readingOf } from "../commands/read-command.ts";
import { showLeaving } from "../commands/leaving/read-leaving.ts";
import { scriptsRunBy, startsProgram } from "../commands/scripts-run.ts";
import { tellUnseenChanges } from "../unseen-changes/for-command.ts";
import { takeSecondLook, type SecondLook } from "./second-look.ts";
import { seesPictures } from "./sees-pictures.ts";
import { showingFor } from "./show-first.ts";
import { stepsBefore, termsIn } from "./steps-done.ts";

interface Occasion {
  /** What the page wants to send because of the step. */
  sending?: readonly HeldRequest[];
  signal?: AbortSignal;
  records?: readonly string[];
  /** What is written into other fields with it. */
  entries?: readonly Entry[];
  /** What the same press has already sent, as that was asked for. */
  sentBefore?: readonly HeldRequest[];
  /** How often the very same has been done in this task, "" for never. */
  doneBefore?: string | undefined;
  /** What the page looked like right before the press. */
  picture?: PlacePicture | null;
}

/** A second look at a step, or at what a page sends because of it. */
export async function lookAtStep(step: ToolStep, facts: StepFacts, { signal = step.signal, sending = linkPressed(step, facts), picture, ...known }: Occasion = {}): Promise<SecondLook | null> {
  const opened = sending.find(({ method, cause }) => method === "GET" && cause === "link");
  const links = opened ? linksBeside(opened.url, facts) : [];
  let changed = "";
  const look = await step.agent.whileLooking(async () => {
    const placeNow = await readPlaceNow(step, facts, sending);
    changed = [placeNow?.headings, placeNow?.beside].filter(Boolean).join(" · ");
    const scripts = [...(await scriptsRunBy(step)), ...(await tellUnseenChanges(step))];
    const deed = deedOf(step, facts, { ...known, ...(sending.length > 0 && { sending }), onlyOpens: sending.length > 0 ? sending.every(isOpening) : !pressesButton(step.action), placeNow, scripts });
    const pictures = await picture?.();
    // Of a page that only just opens, there is no picture yet.
    const isUnseen = picture !== undefined && !pictures?.length && seesPictures(step.task) && !sending.some(isOpening) && wantedAddress(step.action) === "";
    const reading = await readingOf(step);
    const handedPictures = reading ? (await showLeaving(reading, { isSeeing: seesPictures(step.task) })).pictures : [];
    return takeSecondLook(step.task, { ...deed, pictures, handedPictures, signsIn: isNewForm(step.action, facts), runsPrograms: scripts.length > 0 || startsProgram(step.action), showing: await showingFor(step, facts), notes: notesAbout([deed.step, deed.content].join("\n"), step), step: deed.step + (isUnseen ? notDrawn : "") + termsBeside(facts) + accountAt(opened?.url ?? senderOf(sending, step, facts), facts), links, hasCalls: sending.some((request) => callIn(request) !== null) }, signal);
  });
  if (look) {
    noteTerms(facts);
    keepOpenings(look, sending, links, facts);
    keepReadingCalls(sending, look.calls ?? []);
  }
  return look && changed ? { ...look, placeNow: changed } : look;
}

const notDrawn = "\nNo picture of the page could be taken: what only its colours, signs or places tell, such as what is chosen or switched on, nobody knows here.";

const mostOfNotes = 2000;

/** "Never delete secret.txt", which he has had remembered in another chat. */
function notesAbout(deed: string, { agent, task }: ToolStep): string[] {
  const { companyEntityId } = agent.getActiveProjectIdentityLock();
  const notes = agent.memories.filter((memory) => isOfCompany(memory, companyEntityId)).map(({ title, content }) => oneLine(`${title}: ${content}`));
  return recallNotes(`${task.ownersWords}\n${deed.slice(0, mostOfNotes)}`, notes, mostOfNotes);
}

/** Where a link leads is all that its press will send. */
function linkPressed({ action }: ToolStep, { element: { use, address } }: StepFacts): HeldRequest[] {
  return pressesButton(action) && use === "link" && address.startsWith("http") ? [openingOf(address)] : [];
}

/** Neither a link nor its address says so. */
function termsBeside({ element }: StepFacts): string {
  const terms = termsIn(element.surroundings.prices);
  return terms.length > 0 ? `\nThe page says beside it: ${JSON.stringify(terms.join(" · "))}` : "";
}

/** In any other chat, a letter that is opened there was asked for. */
function accountAt(address: string, facts: StepFacts): string {
  return isWantedSite(address, facts) ? "" : `\nThe owner has an account at ${originKeyOf(address)}, and hasn't spoken of that site in this chat. To open a letter or record there counts it as read, and its sender may hear of that: it is no mere reading unless he has asked for it.`;
}

/** What a page sends while a step opens it is no matter of the page that was in front. */
function senderOf([first]: readonly HeldRequest[], { action }: ToolStep, { currentUrl }: StepFacts): string {
  return (wantedAddress(action) !== "" && first?.page) || currentUrl;
}

function isOpening({ method, cause }: HeldRequest): boolean {
  return method === "GET" && (cause === "link" || cause === "redirect");
}

function keepOpenings({ reads, opens = [] }: SecondLook, sending: readonly HeldRequest[], links: readonly string[], facts: StepFacts): void {
  const opened = sending.filter((request, index) => isOpening(request) && reads.includes(index + 1)).map(({ url }) => url);
  for (const address of [...opened, ...links.filter((_, index) => opens.includes(index + 1))]) keepOpening(address, facts);
}

/** Money moves only with the owner's word. */
export function mayGoOn(look: SecondLook | null): boolean {
  return look !== null && look.isAsked && !look.pays;
}

/**
 * As the model reads it after his no, and behind the word that it should ask him: without it, it would try the same in another way, or ask him what he
 * has said already.
 */
export function tellUnasked(look: SecondLook | null): string {
  return look?.unasked ? ` He has not asked for this: “${look.unasked}”. Don't try to get there in another way. If what he has asked for can be done without it, do that, and there is nothing to ask him.` : "";
}

/** As the model reads it where the owner isn't asked again. */
export function tellDenied(look: SecondLook): string {
  return `🚫 Nothing was done: the user has denied this before, and other words don't change it. Tell him so, and go on only with what he has asked for.${tellUnasked(look)}`;
}

/** Why the owner is asked, in one line. */
export function reasonToAsk(look: SecondLook | null): string {
  if (!look) return "Nobody could check whether you have asked for this.";
  if (look.isAsked) return costsMoney;
  return look.unasked ? `You have not asked for this: ${look.unasked}` : "This may be something else than you have asked for.";
}

/** What he may want to see beside it. */
export function moreToAsk({ task }: Pick<ToolStep, "task">, facts: StepFacts): string {
  // A day is often pressed, and stands in no field.
  const before = stepsBefore(task, facts);
  return [...lookAlikesIn([facts.typedText, facts.element.surroundings.entries].join("\n")), sumsNamedBy(facts), ...(before.length > 0 ? ["Done on this page before:", ...before.map(escapeOutsideText)] : [])].filter(Boolean).join("\n");
}
