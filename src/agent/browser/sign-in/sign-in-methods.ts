import type { DockedBrowserAgent } from "../core/contract.ts";
import type { SignInFields, SignInMethods } from "./sign-in-contract.ts";

export function createSignInFields(): SignInFields {
  return { failedLoginAttemptsByDomain: new Map() };
}

/** What they do loads with the first step that may sign in. */
export function makeSignInMethods(agent: DockedBrowserAgent): SignInMethods {
  let steps: Promise<SignInMethods> | undefined;
  const load = () => (steps ??= import("./sign-in-steps.ts").then(({ makeSignInSteps }) => makeSignInSteps(agent)));

  return {
    maybeAutoLoginAfterNavigation: async (...given) => (await load()).maybeAutoLoginAfterNavigation(...given),
    performVaultLoginFlow: async (...given) => (await load()).performVaultLoginFlow(...given),
    injectEphemeral2FACode: async (...given) => (await load()).injectEphemeral2FACode(...given),
    detectActivePageAuthContext: async () => (await load()).detectActivePageAuthContext(),
    injectVaultCredentialById: async (...given) => (await load()).injectVaultCredentialById(...given),
  };
}
