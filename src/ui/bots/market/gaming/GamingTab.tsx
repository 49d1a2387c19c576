/*
 * Brings the companion to life while the tab is mounted and hands that one object to four
 * sections. What the sections call out goes through callOut into a list kept here, newest first,
 * which PlaySection shows. The effect starts two background watchers and, on unmount, ends them
 * together with the boss timer and the play session.
 */
import { use, useEffect, useState } from "react";
import { botManager } from "#bots/manager/bot-manager.ts";
import { currentSettings } from "#settings/settings-store.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";
import { Fold } from "../../../kit/layout/Fold.tsx";
import { GameProfileSection } from "./GameProfileSection.tsx";
import { GearComparison } from "./GearComparison.tsx";
import { PlaySection } from "./PlaySection.tsx";
import { TradeSection } from "./TradeSection.tsx";

const mostCallouts = 6;

/** The co-pilot plays along as long as this is open. */
export function GamingTab() {
  // Suspends the tab until the companion is there, so nothing below has to handle its absence.
  const companion = use(botManager.openGameCompanion());
  const [callouts, setCallouts] = useState<readonly string[]>([]);

  function callOut(text: string) {
    setCallouts((told) => [text, ...told].slice(0, mostCallouts));
    const settings = currentSettings.getState();
    // Speaking needs both settings on, and they are read at the moment of the callout, so a change
    // counts from the next one.
    if (settings.autoSpeak && settings.voiceEnabled) void botVoiceEngine.speak(text, settings);
  }

  useEffect(() => {
    // Each entry is a function for the cleanup. The first two calls start their work at once and
    // return their stop; the last two do nothing until unmount.
    const stops = [
      companion.startDualSenseGamepadPolling(),
      companion.startPs5AutoTitleWatcher((title, profile) =>
        setCallouts((told) => [`Detected new PS5 game "${title}" — Auto-created & loaded profile "${profile.gameTitle}"!`, ...told])),
      () => companion.stopBossCountdownTimer(),
      () => void companion.setPlayMode("manual_copilot", () => {}),
    ];
    return () => stops.forEach((stop) => stop());
  }, [companion]);

  return (
    <div className="flex flex-col gap-5">
      <PlaySection companion={companion} callouts={callouts} onCallOut={callOut} />
      <GameProfileSection companion={companion} onCallOut={callOut} />
      <Fold label="Compare two items"><GearComparison companion={companion} onCallOut={callOut} /></Fold>
      <Fold label="Write into the game's chat"><TradeSection companion={companion} /></Fold>
    </div>
  );
}
