import { giveBack } from "../give-back.ts";
import { turnState } from "../turn-state.ts";

/** The owner gets the message back that nobody has got, unless he has sent the same words anew. */
export function takeBackRouteQuestion(sentAnew?: string): void {
  const question = turnState.getState().routeClarification;
  if (!question) return;
  turnState.patch({ routeClarification: null });
  if (question.options.ownersWords !== sentAnew) giveBack(question);
}
