import type { FormPlace } from "../../../in-page/sign-in/read-form-place.ts";
import { describeStep } from "../describe-step.ts";
import { isKnownSignIn, keepSignIn } from "../guards/known-sign-ins.ts";
import { isFoundAsked } from "../judge-step.ts";
import { lookAtStep, mayGoOn, reasonToAsk } from "../second-look/look-at-step.ts";
import { askAboutPress } from "./ask-about-press.ts";
import type { PressSoFar } from "./press-so-far.ts";

/**
 * A second look at a form, before it gets a saved sign-in: only its page says what that does, and the form may have come with the step itself. Gives
 * the reason where it gets none.
 */
export async function lookAtForm(press: PressSoFar, form: FormPlace, mayAsk: boolean): Promise<string | null> {
  const { step } = press;
  const { currentUrl, currentTitle } = step.agent;
  press.facts = { ...press.facts, formPlace: form, currentUrl, currentTitle, pageHeadings: "" };
  const name = describeStep(step.action, press.facts);
  if (name === press.formLetGo || press.facts.isOwnersStep || isKnownSignIn(form, currentUrl) || isFoundAsked(step, press.facts)) return null;
  const look = await lookAtStep(step, press.facts);
  const isLetGo = mayGoOn(look) || (mayAsk && (await askAboutPress(press, look, { reason: reasonToAsk(look) })));
  step.signal.throwIfAborted();
  if (isLetGo) {
    press.formLetGo = name;
    if (look?.mayRepeat) keepSignIn(form, currentUrl);
    return null;
  }
  return look ? `its form seems to do more than sign in${look.unasked && `, and nobody has asked for that: “${look.unasked}”`}` : "nobody could check what its form does";
}
