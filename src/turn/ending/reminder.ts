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

export const orSayHowItStands = "Do what is missing, or tell the owner how it really stands, in an answer that takes the place of your last one.";

/** After that, the model's word counts. */
export function tellOnce(run: TurnRun, what: string, text: string | false): Reminder | null {
  if (!text || run.toldAtEnd.has(what)) return null;
  run.toldAtEnd.add(what);
  return { text: `[⚠️ SYSTEM]: ${text}` };
}
