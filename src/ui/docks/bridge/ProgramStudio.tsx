/*
 * Opens a dialog with two tabs, in which the owner sets the face and the voice of one platform.
 * Both tabs read the persona from platformPersonaStore while they are drawn, and their switches
 * and selects write to it at once. There is no draft, so closing the dialog takes none of these
 * changes back.
 */
import { Volume2 } from "lucide-react";
import { Suspense, useEffect, useState } from "react";
import { botManager } from "#bots/manager/bot-manager.ts";
import type { SavedCustomVoice } from "#bots/voices/saved-voices.ts";
import { loadSettings } from "#settings/settings-store.ts";
import type { DirectPlatform } from "#workbench/platforms/direct-platform-relay.ts";
import { botOfPlatform, platformPersonaStore, type PlatformSpeechMode } from "#workbench/platforms/platform-persona.ts";
import { platformVoiceAnnouncer } from "#workbench/platforms/platform-voice-announcer.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { Field } from "../../kit/fields/Field.tsx";
import { Select } from "../../kit/fields/Select.tsx";
import { Switch } from "../../kit/fields/Switch.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { StatusLine } from "../../kit/layout/StatusLine.tsx";
import { Tabs } from "../../kit/layout/Tabs.tsx";
import { lazyPart } from "../../kit/lazy-part.ts";
import { Dialog } from "../../kit/overlays/Dialog.tsx";
import { localVoices } from "../settings/voice/voice-choices.ts";

/**
 * The select shows them in this order. "muted" is more than a mode: VoiceFields sets voiceEnabled
 * to false along with it.
 */
const portions: readonly { value: PlatformSpeechMode; label: string }[] = [
  { value: "follow_vyra_voice", label: "As much as of other replies" },
  { value: "short_summary", label: "Two sentences" },
  { value: "smart_skip_code", label: "Most of it, without code" },
  { value: "full_reply", label: "All of it" },
  { value: "muted", label: "Nothing" },
];

/**
 * The dynamic import keeps this studio out of the module's static imports. Whatever draws it needs
 * a Suspense around it for the time it loads, as FaceFields has.
 */
const FaceStudio = lazyPart(() => import("../../chat/studios/FaceStudio.tsx").then((module) => module.FaceStudio));

/**
 * "as const" keeps the ids as literal types, from which the state in ProgramStudio gets its type
 * "face" | "voice".
 */
const tabs = [{ id: "face", label: "Face" }, { id: "voice", label: "Voice" }] as const;

interface ProgramStudioProps {
  /** Null while the dialog is closed. */
  platform: DirectPlatform | null;
  onClose: () => void;
}

/** Where the owner gives a coding program its face and voice. */
export function ProgramStudio({ platform, onClose }: ProgramStudioProps) {
  // Stands before the early return because hooks have to run in every draw. The tab thus outlives
  // closing: as long as this component stays mounted, the dialog opens again on the tab used last,
  // for another platform too.
  const [tab, setTab] = useState<(typeof tabs)[number]["id"]>("face");
  if (!platform) return null;
  return (
    <Dialog isOpen onClose={onClose} title={`Face and voice of ${platform.name}`} size="wide">
      <Tabs label="Face and voice" tabs={tabs} current={tab} onChange={setTab}>
        <div className="min-h-96 pt-4">{tab === "face" ? <FaceFields platform={platform} /> : <VoiceFields platformId={platform.id} />}</div>
      </Tabs>
    </Dialog>
  );
}

function FaceFields({ platform }: { platform: DirectPlatform }) {
  // Draws the fields again after a change in the store. The face and the switch below are read
  // from it by plain calls.
  useServiceState(platformPersonaStore);
  // FaceStudio fills this through onStatus. While it is empty, no status line is drawn.
  const [status, setStatus] = useState("");
  return (
    <div className="flex flex-col gap-3">
      {status && <StatusLine>{status}</StatusLine>}
      <Suspense>
        <FaceStudio bot={botOfPlatform(platform)} onStatus={setStatus} />
      </Suspense>
      <Switch
        label="Show it on the stage while you talk to it"
        isOn={platformPersonaStore.getPersona(platform.id).facePlacement !== "hidden"}
        onChange={(isOn) => platformPersonaStore.updatePersona(platform.id, { facePlacement: isOn ? "auto" : "hidden" })}
      />
    </div>
  );
}

/** How a coding program sounds, how much of it is heard, and what becomes of words spoken to it. */
function VoiceFields({ platformId }: { platformId: string }) {
  useServiceState(platformPersonaStore);
  // voiceEnabled and speechMode feed one select. With voiceEnabled false it shows "muted",
  // whatever speechMode holds, and a choice there writes both, so that they agree.
  const { voiceProfile, voiceEnabled, speechMode, dictationSubmitMode } = platformPersonaStore.getPersona(platformId);
  // Empty until the effect below has read the voices. Until then the select offers the local
  // voices alone, and a saved voice in use isn't recognised yet.
  const [savedVoices, setSavedVoices] = useState<readonly SavedCustomVoice[]>([]);
  // Runs once after mounting. "void" makes the effect return undefined, as React would take a
  // returned promise for a cleanup function.
  useEffect(() => void readSavedVoices().then(setSavedVoices), []);
  // The persona keeps no id of a saved voice. It is found again by its description, which choose
  // stores as voicePersonaPrompt. Of two voices with the same description, the first is shown as
  // chosen.
  const saved = savedVoices.find(({ description }) => description === voiceProfile.voicePersonaPrompt);
  // The prefix tells choose which list a value is from: a saved voice with the id 7 becomes
  // "custom:7", while local voices keep their plain values.
  const voices = [...savedVoices.map(({ id, title, description }) => ({ value: `custom:${id}`, label: title, hint: description })), ...localVoices];

  function choose(value: string) {
    const custom = savedVoices.find(({ id }) => value === `custom:${id}`);
    // A saved voice replaces the whole profile and gets a local voice id where its own is missing
    // or empty. A local voice changes only the id in the present profile and clears
    // voicePersonaPrompt. If the old prompt stayed, the lookup above would still find the saved
    // voice, and the select would show that one.
    const profile = custom
      ? { ...custom.voiceProfile, kokoroVoiceId: custom.voiceProfile.kokoroVoiceId || "aoede_local_hd", voicePersonaPrompt: custom.description }
      : { ...voiceProfile, kokoroVoiceId: value, voicePersonaPrompt: undefined };
    // The engine is set last, so it wins over the one the chosen profile brings along.
    platformPersonaStore.updatePersona(platformId, { voiceProfile: { ...profile, engine: "kokoro" } });
  }

  return (
    <div className="flex flex-col gap-4">
      <Field label="Voice">
        <Select options={voices} value={saved ? `custom:${saved.id}` : (voiceProfile.kokoroVoiceId ?? null)} onChange={choose} />
      </Field>
      <Field label="What you hear of its messages">
        <Select
          options={portions}
          value={voiceEnabled ? speechMode : "muted"}
          onChange={(mode) => platformPersonaStore.updatePersona(platformId, { speechMode: mode, voiceEnabled: mode !== "muted" })}
        />
      </Field>
      <Button className="self-start" icon={Volume2} onClick={() => void platformVoiceAnnouncer.previewPersonaVoice(platformId, loadSettings())}>Listen</Button>
      <Switch
        label="Send what you say at once"
        hint="Otherwise it waits in the text field until you have read it and sent it."
        isOn={dictationSubmitMode === "auto_send"}
        onChange={(isOn) => platformPersonaStore.updatePersona(platformId, { dictationSubmitMode: isOn ? "auto_send" : "paste_review" })}
      />
    </div>
  );
}

/** Reading may store some: not while the screen is drawn. */
async function readSavedVoices(): Promise<readonly SavedCustomVoice[]> {
  return botManager.getSavedCustomVoices();
}
