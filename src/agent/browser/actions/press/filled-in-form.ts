import type { HeldRequest } from "#common/operations/page-driver-operations.ts";
import type { FormPlace } from "../../../in-page/sign-in/read-form-place.ts";
import type { DockedBrowserAgent } from "../../core/contract.ts";
import { keepPresets, sentBesideSignIn } from "../guards/sign-in-form.ts";
import type { StepFacts } from "../guards/step-guards.ts";

interface FilledIn {
  form: FormPlace;
  page: string;
}

/** The form that the last sign-in has filled in: mostly, the step itself has opened its page, and nobody could judge it before. */
const filledIn = new WeakMap<DockedBrowserAgent, FilledIn>();

export function noteFilledIn(agent: DockedBrowserAgent, form: FormPlace): void {
  filledIn.set(agent, { form, page: agent.currentUrl });
}

/** A request that signs in, with all that its form sends beside that and whoever has judged the step hasn't seen. */
export function withRestOfForm(request: HeldRequest, agent: DockedBrowserAgent, { formPlace, currentUrl }: StepFacts): HeldRequest {
  const last = filledIn.get(agent);
  if (!request.signsIn || !last) return request;
  const seen = formPlace ? sentBesideSignIn(formPlace, currentUrl) : [];
  return { ...request, alsoSends: sentBesideSignIn(last.form, last.page).filter((one) => !seen.includes(one)) };
}

/** To be called for what is let go. */
export function noteSignedIn(requests: readonly HeldRequest[], agent: DockedBrowserAgent): void {
  const last = filledIn.get(agent);
  if (last && requests.some(({ signsIn }) => signsIn)) keepPresets(last.form, last.page);
}
