import { findSavedFace } from "#bots/faces/saved-faces.ts";
import { isStudioAi6FrameBundle, type FaceBundle } from "#common/bots/face-bundle.ts";
import { onBroadcast } from "#platform/windows/broadcast.ts";
import { onWindowEvent } from "#platform/windows/window-events.ts";
import { laterBotManager } from "../later-bot-manager.ts";

interface OwnFace {
  botId: string;
  portrait: string;
  customFrames: FaceBundle | undefined;
  /** Large faces are worth finding eyes and mouth for. */
  needsPoints: boolean;
}

/** Shows the pictures of a portrait as far as they are there, and anew when they change in any window. Gives back what ends it. */
export function followOwnFace({ botId, portrait, customFrames, needsPoints }: OwnFace, show: (face: FaceBundle) => void): () => void {
  // Whoever asks later, or goes away, is not shown what an earlier question brings.
  let question = 0;

  async function resolve(): Promise<void> {
    const own = ++question;
    if (customFrames && isStudioAi6FrameBundle(customFrames)) return show(customFrames);
    const face = (await findSavedFace(botId, portrait)) ?? customFrames ?? { neutral: portrait };
    if (own !== question) return;
    show(face);
    if (!needsPoints || isStudioAi6FrameBundle(face) || face.calibration || customFrames?.calibration) return;
    const calibration = await laterBotManager.use((manager) => manager.extractAvatarFacialCalibrationWithAI(portrait));
    if (calibration && own === question) show({ neutral: portrait, calibration });
  }

  function reload(changed: { botId: string; neutralUrl: string; frames?: FaceBundle | undefined }): void {
    const isMeant = changed.botId === botId || changed.neutralUrl === portrait || changed.frames?.neutral === portrait;
    if (!isMeant) return;
    if (!changed.frames?.neutral) return void quietly(resolve());
    question++;
    show(changed.frames);
  }

  void quietly(resolve());
  const ends = [
    onWindowEvent("daravor-custom-frames-updated", reload),
    onBroadcast("daravor_companion_sync", (message) => message.type === "COMPANION_AVATAR_RELOAD" && reload(message)),
  ];
  return () => {
    question++;
    for (const end of ends) end();
  };
}

/** A face stays as it is where nothing more can be learnt of it. */
const quietly = (work: Promise<void>) => work.catch(() => {});
