/*
 * Puts the settings together: the header bar, the tabs, and in the open tab its special sections
 * between two runs of plain settings. The open tab and the developer switch live in settingsView,
 * so other code can change them too, and this panel follows. From the index, shownTabs gives the
 * tabs on offer; a tab that isn't among them gives way to one that is. Saving happens elsewhere:
 * the panel watches lastSettingsSave and tells the header about saves made since it was opened. A
 * paired phone gets the header just when the last save has an error.
 */
import { useEffect, useRef, useState, type ComponentType } from "react";
import { isPairedPhone } from "#models/home-base/home-base-pairing.ts";
import { lastSettingsSave } from "#settings/settings-store.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { ScrollArea } from "../../kit/layout/ScrollArea.tsx";
import { Tabs } from "../../kit/layout/Tabs.tsx";
import { DevicesSection } from "../../devices/DevicesSection.tsx";
import { InstallAppSection } from "../../devices/phone/InstallAppButton.tsx";
import { HomeSection } from "../../devices/smart/HomeSection.tsx";
import { WebsiteChatSection } from "../../devices/visitors/WebsiteChatSection.tsx";
import { AnotherBrowserSection } from "./AnotherBrowserSection.tsx";
import { FieldServiceSection } from "./business/FieldServiceSection.tsx";
import { OfficialApiCards } from "./business/OfficialApiCards.tsx";
import { TelephoneSection } from "./business/TelephoneSection.tsx";
import { WebhookSection } from "./business/WebhookSection.tsx";
import { CodingProgramsSection } from "./CodingProgramsSection.tsx";
import { ExchangeSection } from "./exchange/ExchangeSection.tsx";
import { LessonsSection } from "./learning/LessonsSection.tsx";
import { RulesSection } from "./learning/RulesSection.tsx";
import { SkillsSection } from "./learning/SkillsSection.tsx";
import { LiteModeSection } from "./LiteModeSection.tsx";
import { LocalBrainSection } from "./local-brain/LocalBrainSection.tsx";
import { PersonalitySection } from "./personality/PersonalitySection.tsx";
import { PlainSettings } from "./plain/PlainSettings.tsx";
import { BrainSourceSection } from "./providers/BrainSourceSection.tsx";
import { CloudTeacherSection } from "./providers/CloudTeacherSection.tsx";
import { shownTabs, type SettingsTabId } from "./settings-index.ts";
import { AuditSection } from "./security/AuditSection.tsx";
import { RegulatedDataSection } from "./security/RegulatedDataSection.tsx";
import { LocalBackupSection } from "./security/LocalBackupSection.tsx";
import { RecoverySection } from "./security/RecoverySection.tsx";
import { showSettingsTab, settingsView } from "./settings-view.ts";
import { SettingsHeaderBar } from "./SettingsHeaderBar.tsx";
import { SupportSection } from "./support/SupportSection.tsx";
import { TestServersSection } from "./test-servers/TestServersSection.tsx";
import { BotVoiceMenu } from "./voice/BotVoiceMenu.tsx";
import { ListeningSection } from "./voice/ListeningSection.tsx";
import { LocalVoiceSection } from "./voice/LocalVoiceSection.tsx";
import { NfcSection } from "./voice/NfcSection.tsx";
import { SpeakingSection } from "./voice/SpeakingSection.tsx";
import { VoiceprintSection } from "./voice/VoiceprintSection.tsx";

/** What a tab shows above its plain rows. */
const sections: Partial<Record<SettingsTabId, readonly ComponentType[]>> = {
  models: [BrainSourceSection, CloudTeacherSection],
  local_brain: [LocalBrainSection],
  assistant: [PersonalitySection],
  voice: [SpeakingSection, BotVoiceMenu, LocalVoiceSection, ListeningSection, VoiceprintSection, NfcSection],
  learning: [RulesSection, LessonsSection, SkillsSection],
  coding: [CodingProgramsSection],
  devices: [DevicesSection, HomeSection, AnotherBrowserSection, InstallAppSection, LiteModeSection],
  business: [WebsiteChatSection, TelephoneSection, WebhookSection, OfficialApiCards, FieldServiceSection],
  security: [RecoverySection, LocalBackupSection, AuditSection, RegulatedDataSection],
  support: [SupportSection],
  developer: [TestServersSection, ExchangeSection],
};

/** Everything the owner can set. Each change is in force and saved at once. */
export function SettingsPanel() {
  const { tab, developerAdvancedEnabled } = useServiceState(settingsView);
  const lastSave = useServiceState(lastSettingsSave);
  // useState keeps the value of the first render and ignores later ones, so this stays the save
  // that was there when the panel opened. The header gets a time or an error once lastSave is
  // another object than this one: the comparison is by identity, not by content.
  const [saveBefore] = useState(lastSave);
  const panel = useRef<HTMLDivElement>(null);
  const searchField = useRef<HTMLInputElement>(null);
  const tabs = shownTabs(developerAdvancedEnabled);
  // The chosen tab may be hidden, for instance when the owner is on a developer tab and turns the
  // developer switch off. Then the first shown tab is drawn, and "models" if there is none. The
  // choice in settingsView isn't overwritten, so the tab comes back when it is shown again.
  const current = tabs.some(({ tabId }) => tabId === tab) ? tab : (tabs[0]?.tabId ?? "models");

  useEffect(() => {
    const search = (event: KeyboardEvent) => {
      // With Shift or Caps Lock the key arrives as "K", hence the lower case.
      if (event.key.toLowerCase() !== "k" || !(event.ctrlKey || event.metaKey)) return;
      // Browsers may have a use of their own for this shortcut, such as their search bar.
      event.preventDefault();
      // Keeps listeners further up, on the document or the window, from answering the same keys
      // with another search.
      event.stopPropagation();
      // The header isn't always drawn, and then there is no field to focus.
      searchField.current?.focus();
    };
    // Held in a constant because React may have emptied the ref by the time the cleanup runs, and
    // the listener must come off the same element.
    const element = panel.current;
    // On the panel and not on the window, so the shortcut belongs to the settings just while the
    // focus is inside them.
    element?.addEventListener("keydown", search);
    return () => element?.removeEventListener("keydown", search);
  }, []);

  // The key on ScrollArea mounts the content anew for each tab: it starts at the top, and fields
  // of the old tab unmount, at which point SavedText saves what was still being typed.
  // PlainSettings stands twice for the same tab, told apart by isFirst. An index is enough as a
  // key for the sections, since their lists never change while the program runs.
  return (
    <div ref={panel} className="group/settings @container flex min-h-0 flex-1 flex-col">
      {/* A phone has too few for a search. */}
      {(!isPairedPhone() || lastSave.error) && (
        <SettingsHeaderBar
          {...(lastSave !== saveBefore && { autoSavedAt: lastSave.autoSavedAt, saveError: lastSave.error })}
          developerAdvancedEnabled={developerAdvancedEnabled}
          onToggleDeveloperAdvanced={(isOn) => settingsView.update((view) => ({ ...view, developerAdvancedEnabled: isOn }))}
          onJumpToTab={showSettingsTab}
          searchField={searchField}
        />
      )}
      <div className="min-h-0 flex-1">
        <Tabs label="Settings" tabs={tabs.map(({ tabId, label }) => ({ id: tabId, label }))} current={current} onChange={showSettingsTab}>
          <ScrollArea key={current} className="py-3 pr-scroll-4 pl-4">
            <div className="mx-auto flex max-w-[680px] flex-col">
              <PlainSettings tab={current} isFirst />
              {sections[current]?.map((Section, index) => <Section key={index} />)}
              <PlainSettings tab={current} />
            </div>
          </ScrollArea>
        </Tabs>
      </div>
    </div>
  );
}
