import { isKnownSignIn } from "../actions/guards/known-sign-ins.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";
import { callInPage } from "../page/script-methods.ts";
import type { FrameWay } from "../snapshot/snapshot-contract.ts";
import type { MayFillIn } from "./sign-in-contract.ts";

interface Forms {
  /** In how many forms of the page the password could go. */
  count: number;
  frame: FrameWay;
  mayFillIn: MayFillIn;
  /** Makes one of them the form that is filled in. */
  choose: (place: number) => Promise<void>;
}

/** A page may show newcomers a form as well, or ask for the password to delete something. Gives the reason where none of its forms may be filled in. */
export async function chooseForm(agent: DockedBrowserAgent, { count, frame, mayFillIn, choose }: Forms): Promise<string | null> {
  const forms = [];
  for (let place = 0; place < count; place += 1) {
    if (count > 1) await choose(place);
    const read = await callInPage(agent, "readFormPlace", [], { frame });
    if (read.ok && read.value) forms.push({ place, form: read.value });
  }
  const known = forms.filter(({ form }) => isKnownSignIn(form, agent.currentUrl));
  let reason: string | null = null;
  for (const { place, form } of known.length > 0 ? known : forms) {
    reason = await mayFillIn(form, place === forms.at(-1)?.place);
    if (reason !== null) continue;
    if (count > 1) await choose(place);
    return null;
  }
  return reason;
}
