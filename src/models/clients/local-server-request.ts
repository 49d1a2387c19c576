/*
 * Sends a request to the local model server, and on a failure tries to start that server before
 * one second attempt. Where there is no desktop shell to start it, or the caller has stopped, the
 * first error goes on unchanged.
 */
import { pause } from "#common/pause.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { unlessAborted } from "./busy-service.ts";
import type { ModelCall } from "./model-call.ts";
import { sendToProvider, type ProviderRequest } from "./provider-request.ts";

/**
 * Time for the server to begin listening after the shell was told to start it.
 */
const serverStartMs = 1200;

/** Starts the owner's local model server where it isn't running, and asks it once more. */
export async function sendToLocalServer(call: ModelCall, request: ProviderRequest): Promise<Response> {
  try {
    return await sendToProvider(call, request);
  } catch (error) {
    if (!(await startLocalServer(call))) throw error;
    return sendToProvider(call, request);
  }
}

async function startLocalServer({ signal }: ModelCall): Promise<boolean> {
  const setMode = getShellBridge()?.ollamaSetDaemonMode;
  if (!setMode || signal?.aborted) return false;
  // A failed start is swallowed: the second request then shows whether the server is there, and
  // its error is the one that the caller gets.
  await unlessAborted(setMode("silent_background").catch(() => {}), signal);
  await unlessAborted(pause(serverStartMs), signal);
  return true;
}
