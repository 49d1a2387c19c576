import type { HeldRequest } from "#common/operations/page-driver-operations.ts";
import { shorten } from "#common/text/shorten.ts";
import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import type { PlacePicture } from "../../vision/place-picture.ts";
import type { StepFacts } from "../guards/step-guards.ts";
import type { Entry } from "../second-look/found-entries.ts";
import { noteSoFar } from "../step-so-far.ts";
import type { ToolStep } from "../tool-step.ts";
import { doneBefore, nameOfDeed, noteDone } from "./done-before.ts";
import { pressesButton } from "./press-of-step.ts";
import { partsOf, recordsIn } from "./request-parts.ts";
import { seenPressOf, type SeenPress } from "./seen-press.ts";
import { noteSentDeed } from "./sent-deeds.ts";

/** What has come of one press: what the page has sent because of it, and who has said what about that. */
export class PressSoFar {
  step: ToolStep;
  facts: StepFacts;
  readonly seen: SeenPress;
  /** What was let go. A page whose patience is at an end sends the same again. */
  readonly sent = new Map<string, HeldRequest>();
  /** By their places, the sockets that the page has opened since. */
  readonly sockets = new Set<string>();
  /** A look has seen what the page sends, and found that the owner wants this press; or he has said so himself. */
  isFound = false;
  /** What the same reply does next, as far as a look has found that it is asked for. */
  found: readonly Entry[] = [];
  hasAsked = false;
  /** The owner has agreed to pay with this press, which may take the page several requests. */
  maySpend: boolean;
  /** One no is enough for a page that tries again. */
  isDenied = false;
  /** What the model hears with it. */
  afterNo = "";
  leftOutInPlan = "";
  /** What the page looked like then. */
  picture: PlacePicture | null = null;
  /** The form that may get a saved sign-in, with all that it sends beside that. */
  formLetGo = "";
  /** The step is over: nobody can be asked any more. */
  isOver = false;

  constructor(step: ToolStep, facts: StepFacts) {
    this.step = step;
    this.facts = facts;
    this.maySpend = step.isApproved === true;
    this.seen = seenPressOf(step, facts);
  }

  /** The owner has said no, now or before. */
  deny(afterNo: string): void {
    this.isDenied = true;
    this.afterNo = afterNo;
    // A film that was to go on for minutes ends.
    noteSoFar(this.step.task, { isDenied: true });
  }

  /** How often earlier presses have sent the same. What only replaces the record that its address names may do so again. */
  doneBefore(request: HeldRequest): string {
    const replaces = (request.method === "PUT" || request.method === "PATCH") && recordsIn(partsOf(request).path).length > 0;
    const isNew = pressesButton(this.step.action) && !request.isByItself && !replaces;
    return isNew ? doneBefore(this.step.task, this, nameOfDeed(request), request.followsSuccess) : "";
  }

  noteDone(deeds: readonly HeldRequest[]): void {
    const { task } = this.step;
    noteSentDeed(task, "yes", deeds);
    noteDone(task, this, deeds.filter(({ isByItself }) => !isByItself).map(nameOfDeed), { page: this.facts.currentUrl });
  }
}

export function placesOf(requests: readonly HeldRequest[]): string {
  return escapeOutsideText([...new Set(requests.map(placeOf))].join(", "));
}

export function placeOf({ url }: HeldRequest): string {
  const { host = "", pathname = "" } = URL.parse(url) ?? {};
  return shorten(host + pathname, 120);
}
