import { reasonOf } from "#common/text/reason-of.ts";
import { directPlatformRelay, type DirectPlatform } from "#workbench/platforms/direct-platform-relay.ts";
import { platformPersonaStore } from "#workbench/platforms/platform-persona.ts";
import { showToast } from "../../kit/overlays/show-toast.ts";

/** Names the tool that the bridge has for it. */
const startListening =
  "Start a hands-free MCP listening loop using next_task so I can talk to you hands-free from Vyra Bot with zero focus steal. "
  + "Reply briefly to confirm you are listening, then poll for my next voice command.";

/** From now on the program gets what the owner says to it at once, and is asked to wait for more. */
export async function talkHandsFree(platform: DirectPlatform): Promise<void> {
  platformPersonaStore.updatePersona(platform.id, { dictationSubmitMode: "auto_send" });
  const { win32RelayAutoSubmit } = platformPersonaStore.getPersona(platform.id);
  const options = { win32RelayAutoSubmit, submitRequested: true };
  try {
    const { verified, summary } = await directPlatformRelay.sendDirectPlatformMessage(platform, startListening, options);
    if (verified) showToast(`What you say goes to ${platform.name} at once.`, { tone: "done" });
    else showToast(summary, { tone: "waiting" });
  } catch (error) {
    showToast(reasonOf(error), { tone: "failed" });
  }
}
