import { VolumeX } from "lucide-react";
import { useEffect, useState } from "react";
import { z } from "zod";
import { storedRecord } from "#platform/storage/stored-record.ts";
import { BrandConfig } from "#settings/brand-config.ts";
import { currentSettings } from "#settings/settings-store.ts";
import { resolveEffectiveTtsEngine } from "#voice/engine/chosen-voice.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";
import { useChatBot } from "../../frame/use-chat-bot.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { useBrowserAgent } from "../../kit/hooks/use-browser-agent.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { Card } from "../../kit/layout/Card.tsx";
import { showToast } from "../../kit/overlays/show-toast.ts";
import { downloadSpeechModel, hasLocalVoice, inMb, localVoiceFor, useSpeechModels } from "./speech-models.ts";
import { silenceReplies } from "./speech-switch.ts";
import { SpeechDownload } from "./SpeechDownload.tsx";

/** The owner has said whether he wants the local voice: nobody asks again. */
const isAnswered = storedRecord({ key: "daravor_local_voice_answered", schema: z.boolean(), initial: false });

/** Later, it would come between the owner and his work. The settings have it as well. */
const longestWaitMs = 10 * 60_000;

function answer(): void {
  isAnswered.update(() => true);
}

/** Asked once, when a bot first speaks with the system's voice in place of its own. */
export function LocalVoiceQuestion() {
  const hasAnswered = useServiceState(isAnswered);
  const wantsLocalVoice = useServiceState(currentSettings, (settings) => resolveEffectiveTtsEngine(botVoiceEngine, settings) === "kokoro");
  const [hasSpoken, setHasSpoken] = useState(false);
  // One question at a time.
  const isAskedElse = useBrowserAgent(({ pendingApproval }) => pendingApproval !== null);
  useEffect(() => botVoiceEngine.status.subscribe(({ isSpeechUnderWay, hardwareProfile }) => {
    if (isSpeechUnderWay && hardwareProfile.canRunLocalNeural && performance.now() < longestWaitMs) setHasSpoken(true);
  }), []);
  return hasSpoken && wantsLocalVoice && !hasAnswered && !isAskedElse ? <Question /> : null;
}

/** Who never wanted to hear anything finds the way out where it first speaks. */
function staySilent(): void {
  answer();
  silenceReplies();
}

function Question() {
  const name = useChatBot()?.name ?? BrandConfig.assistantName;
  const models = useSpeechModels();
  const wanted = useServiceState(botVoiceEngine.status, localVoiceFor);
  const model = models.find(({ id }) => id === wanted);
  const isThere = hasLocalVoice(models);
  useEffect(() => {
    // He may also have got it from the settings, and remove it again.
    if (isThere) answer();
  }, [isThere]);
  if (!model || isThere) return null;

  async function download() {
    if (await downloadSpeechModel(wanted)) showToast(`${name} speaks with the new voice from now on.`, { tone: "done" });
  }

  return (
    <Card
      title={`${name} reads replies aloud`}
      aside={<Button size="small" icon={VolumeX} onClick={staySilent}>Stay silent</Button>}
      buttons={!model.isDownloading && (
        <>
          <Button onClick={answer}>Not now</Button>
          <Button kind="primary" onClick={() => void download()}>
            {model.error ? "Try again" : `Download ${inMb(model.bytes)}`}
          </Button>
        </>
      )}
    >
      {model.isDownloading ? (
        <SpeechDownload model={model} />
      ) : (
        <p>{model.error ?? "Do you want a natural voice for that? It is a free download, and works offline."}</p>
      )}
    </Card>
  );
}
