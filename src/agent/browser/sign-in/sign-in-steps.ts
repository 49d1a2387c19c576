/*
 * Joins the sign-in methods of one agent into a single object and adds the one for a credential
 * picked by id.
 */
import { extractRegistrableDomain } from "#common/net/registrable-domain.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";
import { makeAutoSignIn } from "./auto-sign-in.ts";
import { makeOneTimeCode } from "./one-time-code.ts";
import { detectAuthContext } from "./page-auth-context.ts";
import type { SignInMethods } from "./sign-in-contract.ts";
import { makeVaultLogin } from "./vault-login.ts";

export function makeSignInSteps(agent: DockedBrowserAgent): SignInMethods {
  return {
    ...makeAutoSignIn(agent),
    ...makeVaultLogin(agent),
    ...makeOneTimeCode(agent),
    detectActivePageAuthContext: () => detectAuthContext(agent),

    async injectVaultCredentialById(idOrSiteName) {
      // The mark of an earlier failure would make performVaultLoginFlow decline a repeated try
      // here.
      agent.failedLoginAttemptsByDomain.delete(extractRegistrableDomain(agent.currentUrl));
      agent.setControlMode("agent");
      const { outcome, text, reason = "" } = await agent.runStep({ tool: "login", siteName: idOrSiteName }, { isOwners: true });
      // The raised hand opens the summary of an "owner" result, so its wording matters here.
      return { ok: outcome === "done", needsOwner: text.startsWith("🖐️"), message: reason };
    },
  };
}
