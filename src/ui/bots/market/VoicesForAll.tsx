/*
 * Offers one button that changes its meaning with the bots' state: it gives voices to all, or
 * takes the given ones back. Giving goes through a dialog that asks for a common style, and the
 * manager's answer then goes to onStatus. Nothing here remembers that voices were given; it is
 * read from the bots' own profiles, so the choice holds after the component is mounted anew.
 */
import { AudioLines, Undo2 } from "lucide-react";
import { useState } from "react";
import { botManager } from "#bots/manager/bot-manager.ts";
import { engineForAll, needsVoice } from "#bots/voices/cast-voices.ts";
import { currentSettings } from "#settings/settings-store.ts";
import { hasLocalVoice, useSpeechModels } from "../../chat/voice/speech-models.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { Field } from "../../kit/fields/Field.tsx";
import { TextInput } from "../../kit/fields/TextInput.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { DialogForm, FormDialog } from "../../kit/overlays/FormDialog.tsx";

interface VoicesForAllProps {
  onStatus: (status: string) => void;
}

/** Gives each bot that has none a voice of its own. Until he makes another bot, the owner can take all of them back. */
export function VoicesForAll({ onStatus }: VoicesForAllProps) {
  const [isAsking, setIsAsking] = useState(false);
  const bots = useServiceState(botManager, (state) => state.bots);
  // Both conditions are needed. A new bot without a voice makes the first one false, and the
  // button offers voices again; with no bots at all the first holds but the second doesn't, so
  // there is nothing to undo.
  const canUndo = !bots.some(needsVoice) && bots.some(({ voiceProfile }) => voiceProfile?.isGivenToAll);

  async function takeBack() {
    await botManager.takeBackVoicesForAllBots();
    onStatus("Your bots speak as the settings say again. Voices that you have chosen stay.");
  }

  // This return has to stay below the hooks, since React needs them in the same order on each
  // render.
  if (canUndo) return <Button icon={Undo2} onClick={takeBack}>Undo voices</Button>;

  return (
    <>
      <Button icon={AudioLines} onClick={() => setIsAsking(true)}>Voices for all</Button>
      <FormDialog isOpen={isAsking} onClose={() => setIsAsking(false)} title="Give all bots voices?" submitLabel="Give them voices">
        <StyleForm
          onStyle={(style) => {
            // The dialog closes at once and the work goes on behind it; its outcome shows up later
            // through onStatus.
            setIsAsking(false);
            void botManager.autoCreateAndInstallVoicesForAllBots(style).then(onStatus);
          }}
        />
      </FormDialog>
    </>
  );
}

/**
 * Holds the typed style by itself and passes it up on submit. An empty style is allowed and leaves
 * the choice to each bot's work.
 */
function StyleForm({ onStyle }: { onStyle: (style: string) => void }) {
  const [style, setStyle] = useState("");
  const settings = useServiceState(currentSettings);
  const speechModels = useSpeechModels();
  const isGemini = engineForAll(settings) === "gemini";
  // Of the two notes below at most one shows. The one about cost needs Gemini to be used here
  // while the settings name another engine, so the owner learns of a change he didn't choose. The
  // other needs a different engine and no local voice yet.
  const isSystems = !isGemini && !hasLocalVoice(speechModels);
  return (
    <DialogForm onSubmit={() => onStyle(style)}>
      <p className="text-soft">
        Each gets one that suits it and differs from the others. Voices that you have chosen stay.
        {isGemini && settings.ttsEngine !== "gemini" && " Gemini speaks them, and your key pays for it."}
        {isSystems && " You hear them once the natural voice is on this computer: see “Voice” in the settings."}
      </p>
      <Field label="Style for all" hint="Without one, each speaks as suits its work.">
        <TextInput value={style} onChange={setStyle} placeholder="Calm and friendly" />
      </Field>
    </DialogForm>
  );
}
