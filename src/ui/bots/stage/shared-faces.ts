/*
 * Counts how many bots of a list wear each face, so that a picture that more than one of them has
 * can be told from a unique one.
 */
import { builtInFaceIdOf, portraitOf, type FacedBot } from "#bots/faces/face-choice.ts";

/**
 * Kept per list object: a list changed in place would keep its old counts.
 */
const timesWorn = new WeakMap<readonly FacedBot[], ReadonlyMap<string, number>>();

/** Whether the picture alone doesn't tell who the bot is. */
export function hasFaceOfAnother(bot: FacedBot, bots: readonly FacedBot[]): boolean {
  const times = timesWorn.get(bots) ?? countFaces(bots);
  timesWorn.set(bots, times);
  return (times.get(faceOf(bot)) ?? 0) > 1;
}

function countFaces(bots: readonly FacedBot[]): ReadonlyMap<string, number> {
  const times = new Map<string, number>();
  for (const face of bots.map(faceOf)) times.set(face, (times.get(face) ?? 0) + 1);
  return times;
}

const faceOf = (bot: FacedBot) => portraitOf(bot) || builtInFaceIdOf(bot);
