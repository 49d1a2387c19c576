/*
 * One button with two jobs, picked by what the announcer is doing. While this platform speaks, a
 * click stops the speech. At other times it turns voiceEnabled in the persona store on or off, and
 * icon and label follow that setting.
 */
import { Volume2, VolumeX } from "lucide-react";
import type { DirectPlatform } from "#workbench/platforms/direct-platform-relay.ts";
import { personaId, platformPersonaStore, stopPlatformSpeech } from "#workbench/platforms/platform-persona.ts";
import { platformVoiceAnnouncer } from "#workbench/platforms/platform-voice-announcer.ts";
import type { ButtonSize } from "../../kit/controls/button-look.ts";
import { IconButton } from "../../kit/controls/IconButton.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";

/** Silences a program while it speaks; otherwise it may speak from now on, or not. */
export function ProgramVoiceButton({ platform: { id, name }, size = "normal" }: { platform: DirectPlatform; size?: ButtonSize }) {
  // Needed for getPersona below, which is a plain read: without it, a toggle made elsewhere
  // wouldn't show here.
  useServiceState(platformPersonaStore);
  const { voiceEnabled } = platformPersonaStore.getPersona(id);
  const isSpeaking = useServiceState(platformVoiceAnnouncer, ({ speakerId }) => speakerId === personaId(id));
  // Comes before the muting, so a click during speech calls no toggle. Muting for good takes
  // another click once the speech has ended.
  if (isSpeaking) {
    return <IconButton icon={Volume2} size={size} isPressed className="animate-pulse" label={`Click to silence ${name} immediately`} onClick={() => stopPlatformSpeech(id)} />;
  }
  // Names the present state first and then what a click does, which is the opposite of that state.
  const label = voiceEnabled ? `${name} Local Voice ON — Click to mute` : `${name} Local Voice Muted — Click to unmute`;
  return <IconButton icon={voiceEnabled ? Volume2 : VolumeX} size={size} label={label} onClick={() => platformPersonaStore.toggleVoiceEnabled(id)} />;
}
