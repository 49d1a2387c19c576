/*
 * Gives the device that is being worked on the owner's own bot, and shows that device's screen in
 * a separate window. Target, picture and waiting bot are read from the fleet manager's state when
 * they are needed. The opened window has no script of its own: a loop here draws into it, until
 * the window is closed or the target is another one.
 */
import { botManager } from "#bots/manager/bot-manager.ts";
import type { BotRecord } from "#bots/manager/bot-records.ts";
import { pause } from "#common/pause.ts";
import { deviceFleetManager } from "#devices/fleet/device-fleet-manager.ts";
import { nameOf } from "#devices/fleet/fleet-core.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { showToast } from "../../kit/overlays/show-toast.ts";

/** The device that this one works on gets the owner's bot from here, with its voice. */
export async function pushActiveBotToRemote(): Promise<void> {
  // Has to come before the save. A save that succeeds changes the bot noted for the target, and
  // ownBot compares with exactly that.
  const bot = ownBot();
  const { geminiVoice, ttsEngine } = loadSettings();
  // For voice and engine an empty setting counts as none, hence ||. The bot's fields fall back
  // only where there is no bot or no value.
  const isSaved = await deviceFleetManager.saveRemoteBotConfig({
    activeBotId: bot?.id ?? "vyra_cofounder", activeBotName: bot?.name ?? "Vyra Bot (Orsela)", activeBotIcon: bot?.icon ?? "✨",
    facePresetId: bot?.facePresetId ?? "3d_vrm_companion", geminiVoice: geminiVoice || "Aoede", ttsEngine: ttsEngine || "gemini",
  });
  // Read after the save, because the message is the one that the save has left. If there is no
  // target any more, a failure stays without a toast.
  const { remoteControlTarget: target, lastStatusMessage } = deviceFleetManager.getState();
  if (isSaved) showToast(lastStatusMessage ?? "");
  else if (target) showToast(`${nameOf(target)} didn't take the bot. Nothing was changed there.`, { tone: "failed" });
}

/** While this device shows the other one, that one's bot is the active one here, and the owner's own waits. */
function ownBot(): BotRecord | undefined {
  const { remoteControlTarget: target, localBeforeRemoteBotId } = deviceFleetManager.getState();
  const { bots } = botManager.getState();
  const active = botManager.getActiveBot();
  // If b is the target's bot and active here, and a was active before, a is found. If the owner
  // has chosen c here meanwhile, c differs from b, so nothing is looked up and c itself is sent.
  const waiting = active?.id === target?.activeBotId ? bots.find(({ id }) => id === localBeforeRemoteBotId) : undefined;
  // A waiting bot that is no longer in the list gives way to the active one, then to the first.
  // Only an empty list without an active bot gives undefined.
  return waiting ?? active ?? bots[0];
}

/**
 * Counted from the end of one picture to the next request, so slow pictures stretch the rhythm and
 * requests don't overlap.
 */
const nextPictureMs = 1500;
const ground = "margin:0;height:100dvh;display:flex;flex-direction:column;background:#000;color:#ddd;font:14px system-ui,sans-serif";
const bar = "display:flex;justify-content:space-between;gap:16px;padding:8px 12px";

/** The other device's screen as it is now, in a window of its own. */
export function openRemoteScreenWindow(): void {
  const { remoteControlTarget: target, remoteScreenDataUrl } = deviceFleetManager.getState();
  // Opened before anything is awaited, since browsers tie new windows to the click. A blocked one
  // gives null, and then nothing is asked of the device.
  const opened = window.open("", "", "width=1024,height=720");
  if (!opened) return;
  const title = `Live Remote Screen — ${(target && nameOf(target)) || "Remote Vyra Bot"}`;
  const { document: page } = opened;
  // Made by the new window's own document. The text goes in as textContent, so a name with < or &
  // appears as it is written.
  const element = (tag: string, text: string, style = "") => {
    const made = page.createElement(tag);
    made.textContent = text;
    made.style.cssText = style;
    return made;
  };
  page.title = title;
  page.body.style.cssText = ground;
  const header = element("header", "", bar);
  header.append(element("strong", `🪟 ${title}`), element("span", "Connected via Vyra Bot Fleet"));
  const note = element("p", "Taking a picture of the screen…", "margin:auto");
  page.body.append(header, note);

  // Replaces the note or the picture before, and keeps the header.
  const show = (dataUrl: string) => {
    const picture = page.createElement("img");
    picture.alt = title;
    picture.src = dataUrl;
    picture.style.cssText = "flex:1;min-height:0;object-fit:contain";
    page.body.replaceChildren(header, picture);
  };
  // A picture that is already known fills the wait for the first new one.
  if (remoteScreenDataUrl) show(remoteScreenDataUrl);
  void deviceFleetManager.captureRemoteDeviceScreen().then(async (first) => {
    // Without a first picture the note comes back, even over an older picture, and the loop
    // doesn't begin.
    if (!first) {
      note.textContent = "The other device gives no picture of its screen.";
      return page.body.replaceChildren(header, note);
    }
    show(first);
    // Compares ids with the target from the opening, so once another device is worked on, its
    // pictures don't appear under this title.
    while (!opened.closed && deviceFleetManager.getState().remoteControlTarget?.id === target?.id) {
      await pause(nextPictureMs);
      // The window may have been closed during the pause, so that is tested again. A hidden window
      // skips the request but keeps the loop alive, and a missing picture leaves the last one in
      // place.
      const dataUrl = !opened.closed && !page.hidden && (await deviceFleetManager.captureRemoteDeviceScreen(target, true));
      if (dataUrl) show(dataUrl);
    }
  });
}
