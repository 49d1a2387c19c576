import type { AgentAction } from "#conversation/protocol/agent-action.ts";

/** The sign-in page in front. */
export interface PageAuthContext {
  /** The page's origin and "/". */
  url: string;
  siteName: string;
  /** "" when the page shows none. */
  email: string;
  hasPasswordInput: boolean;
  has2faPrompt: boolean;
}

interface InjectionResult {
  ok: boolean;
  message: string;
}

export interface SignInFields {
  /** By registrable domain, in this run. One is enough to leave the site alone until the owner says otherwise. */
  failedLoginAttemptsByDomain: Map<string, number>;
}

export interface SignInMethods {
  /** Signs in after a navigation that ended at a sign-in page. Null when nothing was tried. */
  maybeAutoLoginAfterNavigation(requestedUrl: string, signal: AbortSignal): Promise<string | null>;
  /** Gives what the model reads; null when the page offers nothing to sign in with. */
  performVaultLoginFlow(
    action: AgentAction,
    signal: AbortSignal,
    options?: { autoTriggeredFromNavigate?: boolean },
  ): Promise<string | null>;
  /** The code is typed and forgotten. */
  injectEphemeral2FACode(code: string, submit?: boolean): Promise<InjectionResult>;
  detectActivePageAuthContext(): Promise<PageAuthContext>;
  /** Signs in with a credential that the owner has just saved. */
  injectVaultCredentialById(idOrSiteName: string): Promise<InjectionResult>;
}
