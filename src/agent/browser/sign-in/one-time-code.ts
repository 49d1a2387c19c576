/*
 * Types a one-time code that the owner has given into the page in front and, if wanted, sends it.
 * The text is reduced to the bare code, the field is looked for in the page and then in its
 * frames, and the code goes in by `typeCode` or, where that gives no answer, by native input. It
 * is sent either by Enter or by the page's button, not by both. Failures before and during typing
 * come back as a message for the owner.
 */
import { findSpokenCodes } from "#common/vault/spoken-code.ts";
import type { CodeField } from "../../in-page/sign-in/find-code-field.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";
import { raiseToPage } from "../page/locate-target.ts";
import { callInPage } from "../page/script-methods.ts";
import { typeCode } from "../page/type-code.ts";
import type { FrameWay } from "../snapshot/snapshot-contract.ts";
import type { SignInMethods } from "./sign-in-contract.ts";
import { findFramesOf, hesitate, pointAt, pressControl } from "./sign-in-hand.ts";

/** As messages show it: "482 913", "G-482913", "Your code is 482913." Its field has room for the digits alone. */
function codeIn(text: string): string {
  const [spoken, ...others] = findSpokenCodes(text);
  // A single recognised code is taken. With none or several, the whole text is used, less one
  // closing punctuation mark.
  const code = (others.length === 0 && spoken) || text.trim().replace(/[.,;!]$/, "");
  // "G-482913" becomes "482913": up to three capitals and a hyphen are dropped, but only before a
  // digit.
  const digits = code.replace(/^\p{Lu}{1,3}-(?=\d)/u, "");
  // "482 913" becomes "482913". A code that holds letters keeps its spaces and hyphens, as they
  // may be part of it.
  return /^[\d\s-]+$/.test(digits) ? digits.replace(/[\s-]/g, "") : code;
}

export function makeOneTimeCode(agent: DockedBrowserAgent): Pick<SignInMethods, "injectEphemeral2FACode"> {
  return {
    async injectEphemeral2FACode(code, submit = true) {
      const text = codeIn(code);
      if (!text) return { ok: false, message: "Type the code first." };
      if (agent.isWebviewChallengeScreen()) {
        return { ok: false, message: "The page wants to know first that you are human. Answer that, then type the code." };
      }
      const field = await findField();
      if (!field) return { ok: false, message: "The page in front has no field for a code." };

      pointAt(agent, field, "Typing 1-Time 2FA...");
      const { signal } = new AbortController();
      const { x, y, hasSubmit, frame } = field;
      // Enter is pressed only where no button was found. Otherwise the code would be sent twice.
      const typing = { x, y, text, submit: submit && !hasSubmit, frame };
      // Only null or undefined leads to the second way of typing. A plain false is final and is
      // reported below.
      const isTyped = (await typeCode(agent, typing, signal)) ?? (await agent.sendNativeTrustedText({ ...typing, clearFirst: true }, signal));
      if (isTyped !== true) {
        const reason = agent.controlMode === "user" ? "You have the browser: type the code there, or hand the browser back first." : "The page did not take it.";
        return { ok: false, message: `The code was not typed. ${reason}` };
      }
      if (submit && hasSubmit) {
        await hesitate(160, 90);
        const problem = await pressControl(agent, "submit", "Verifying 2FA...", signal, frame);
        // Many pages go on by themselves with the last digit.
        const standing = problem && (await callInPage(agent, "isCodeStanding", [], { frame }));
        // A failed press is an error only if the code is still seen in its field. If the field is
        // gone or can't be read, the page is taken to have moved on.
        if (standing && standing.ok && standing.value) return { ok: false, message: `The code stands in its field, but was not sent: ${problem}` };
      }
      // Whoever goes on now reads what the site has answered.
      if (submit) await agent.waitForNetworkAndDomIdle();
      agent.logActivity("login", "🔒 Injected ephemeral 1-Time 2FA / OTP code via native trusted input (wiping from RAM — not saved to disk)", {
        // The page may still show the code.
        isPictured: false,
      });
      return { ok: true, message: "The code is in the page, and kept nowhere else." };
    },
  };

  async function findField(): Promise<(CodeField & { frame: FrameWay }) | null> {
    const inPage = await callInPage(agent, "findCodeField", []);
    // An empty frame path stands for the page itself, whose coordinates need no conversion.
    if (inPage.ok && inPage.value) return { ...inPage.value, frame: [] };
    await agent.refreshPageFacts();
    for (const frame of await findFramesOf(agent, agent.currentUrl)) {
      const found = await callInPage(agent, "findCodeField", [], { frame });
      if (!found.ok || !found.value) continue;
      const point = await raiseToPage(agent, frame, found.value);
      // The first frame with a field decides: if its point can't be raised to the page, no other
      // frame is tried. The converted x and y replace those measured inside the frame.
      return "problem" in point ? null : { ...found.value, ...point, frame };
    }
    return null;
  }
}
