/*
 * Turns a camera action's words into a mode, hands it to the context's webcam function, logs the
 * outcome and gives the model its message.
 */
import { actionText } from "#conversation/protocol/agent-action.ts";
import type { ExtendedTool } from "./extended-tools.ts";

/** The picture goes with the next request to the model. */
export const useWebcam: ExtendedTool = async (action, { captureOrToggleWebcam, logActivity }) => {
  const wanted = actionText(action, "mode", "text", "target").trim().toLowerCase();
  // No word at all means "snapshot", "off" becomes "stop_stream", and other words go on in lower
  // case.
  const mode = /^(?:stop|off|stop_stream|stop stream)$/.test(wanted) ? "stop_stream" : wanted || "snapshot";
  const { ok, message } = await captureOrToggleWebcam(mode);
  logActivity(action.tool, message, { status: ok ? "completed" : "failed" });
  return `${ok ? "✅" : "❌"} ${message}`;
};
