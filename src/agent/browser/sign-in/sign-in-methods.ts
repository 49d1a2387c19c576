// Not built yet.
import type { DockedBrowserAgent } from "../core/contract.ts";
import type { SignInFields, SignInMethods } from "./sign-in-contract.ts";

export function createSignInFields(): SignInFields {
  return { failedLoginAttemptsByDomain: new Map() };
}

export function makeSignInMethods(agent: DockedBrowserAgent): SignInMethods {
  return {
    maybeAutoLoginAfterNavigation: async () => null,
    performVaultLoginFlow: async () => null,
    injectEphemeral2FACode: async () => ({ ok: false, message: "No 2FA/OTP code provided." }),
    detectActivePageAuthContext: async () => ({
      url: agent.currentUrl, siteName: agent.currentTitle, email: "", hasPasswordInput: false, has2faPrompt: false,
    }),
    injectVaultCredentialById: async () => ({ ok: false, message: "No saved credentials" }),
  };
}
