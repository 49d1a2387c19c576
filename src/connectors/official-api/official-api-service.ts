import { callOfficialApi } from "./call-official-api.ts";
import { getOfficialApiKey, hasSchemaApiCredential, saveOfficialApiKey } from "./credentials.ts";
import { checkDisbursementAndSsrfGuard } from "./request-guard.ts";
import { executeAddonSchemaInMain } from "./schema-call.ts";
import { isAutoReactEnabled, setAutoReactEnabled, startBackgroundWebhookReactor, stopBackgroundWebhookReactor } from "./webhook-reactor.ts";
import {
  acknowledgeWorkspaceWebhookEvents, buildAuthenticatedWebhookUrl, ensureWorkspaceWebhookToken, pollWorkspaceWebhookEvents, rotateWorkspaceWebhookToken,
} from "./webhooks.ts";

/** The owner's accounts at outside services: their keys, their calls, and what they send. */
export const officialApiService = {
  saveOfficialApiKey, getOfficialApiKey, hasSchemaApiCredential,
  callOfficialApi, executeAddonSchemaInMain, checkDisbursementAndSsrfGuard,
  ensureWorkspaceWebhookToken, rotateWorkspaceWebhookToken, buildAuthenticatedWebhookUrl, pollWorkspaceWebhookEvents, acknowledgeWorkspaceWebhookEvents,
  isAutoReactEnabled, setAutoReactEnabled, startBackgroundWebhookReactor, stopBackgroundWebhookReactor,
};
