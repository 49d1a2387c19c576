import { deniedIn } from "#agent/browser/actions/press/owners-answers.ts";
import type { TurnRun } from "../turn-run.ts";

/** The model stops acting, with a plain answer or with `finish_task`. */
export interface TurnEnd {
  run: TurnRun;
  /** What it says with that. */
  said: string;
  /** All that the owner would then read. */
  told: string;
  /** It has called its task done with a tool, which stands among the steps already. */
  isFinish: boolean;
}

export interface Reminder {
  text: string;
  /** The next reply only adds to this one. Else it takes its place. */
  isForMore?: boolean;
}

const sayHowItStands = "tell the owner how it really stands, in an answer that takes the place of your last one.";

/** What the model hears where its answer and its steps differ. Nothing drives it to what the owner has denied, or what was held back from it. */
export function orSayHowItStands({ lastDeed, task }: TurnRun): string {
  const isHeldBack = lastDeed?.outcome === "denied" || lastDeed?.outcome === "refused" || deniedIn(task).length > 0;
  return isHeldBack ? `Do nothing more for that: only ${sayHowItStands}` : `Do what is missing, or ${sayHowItStands}`;
}

/** After that, the model's word counts. */
export function tellOnce(run: TurnRun, what: string, text: string | false): Reminder | null {
  if (!text || run.toldAtEnd.has(what)) return null;
  run.toldAtEnd.add(what);
  return { text: `[⚠️ SYSTEM]: ${text}` };
}
