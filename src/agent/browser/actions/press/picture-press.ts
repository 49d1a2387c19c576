import { locateTarget } from "../../page/locate-target.ts";
import { takePlacePicture, type Place } from "../../vision/place-picture.ts";
import { seesPictures } from "../second-look/sees-pictures.ts";
import { pageInFront } from "./can-hold.ts";
import type { PressSoFar } from "./press-so-far.ts";

/** Whether somebody may have to judge what comes of it, and can see. */
export function isWorthPicture({ step, facts }: Pick<PressSoFar, "step" | "facts">): boolean {
  return !step.isApproved && !facts.isOwnersStep && !facts.testsOwnApp && seesPictures(step.task);
}

export async function picturePress(press: PressSoFar, place: Place | null, longestMs?: number): Promise<void> {
  const { agent, signal } = press.step;
  press.picture = signal.aborted || agent.controlMode === "user" ? null : await takePlacePicture(agent, place, pageInFront(agent), longestMs);
}

/** For a look that comes before the press: the page may have to scroll there first. */
export async function pictureAim(press: PressSoFar): Promise<void> {
  const { id } = press.facts.element;
  const found = id ? await locateTarget(press.step.agent, `#${id}`) : null;
  await picturePress(press, found && "x" in found ? found : null);
}
