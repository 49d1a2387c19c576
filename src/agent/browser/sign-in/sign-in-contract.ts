import type { AgentAction } from "#conversation/protocol/agent-action.ts";
import type { FormPlace } from "../../in-page/sign-in/read-form-place.ts";
import type { ToolAnswer } from "../actions/step-result.ts";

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

/**
 * Whether a form may get the saved sign-in. Gives the reason where it may not. `mayAsk`: the owner is asked in case of doubt, as there is no better
 * form.
 */
export type MayFillIn = (form: FormPlace, mayAsk: boolean) => Promise<string | null>;

/** In words for the owner. */
interface InjectionResult {
  ok: boolean;
  message: string;
}

export interface SignInFields {
  /** By registrable domain and company, when the last one was. One is enough to leave the site alone until the owner says otherwise. */
  failedLoginAttemptsByDomain: Map<string, ReadonlyMap<string, number>>;
}

export interface SignInMethods {
  /** Signs in after a navigation that ended at a sign-in page. Null when nothing was tried. */
  maybeAutoLoginAfterNavigation(requestedUrl: string, signal: AbortSignal): Promise<string | null>;
  /** Gives what the model reads; null when the page offers nothing to sign in with. */
  performVaultLoginFlow(
    action: AgentAction,
    signal: AbortSignal,
    options?: { autoTriggeredFromNavigate?: boolean; mayFillIn?: MayFillIn | undefined },
  ): Promise<ToolAnswer | null>;
  /** The code is typed and forgotten. */
  injectEphemeral2FACode(code: string, submit?: boolean): Promise<InjectionResult>;
  detectActivePageAuthContext(): Promise<PageAuthContext>;
  /** Signs in with a credential that the owner has just saved. `needsOwner`: the site wants a code or the like of him. */
  injectVaultCredentialById(idOrSiteName: string): Promise<InjectionResult & { needsOwner: boolean }>;
}
