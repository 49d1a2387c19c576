/*
 * Draws the bar above the settings tabs: a search that leads to a tab, a sign of whether the last
 * change was saved, and the switch for developer settings. The typed text is the one state it
 * holds; the hits are worked out from it at every render. What is saved and which tab is open
 * belong to the panel, which hands in values and callbacks. The panel also owns the ref to the
 * search field, so that its shortcut can put the focus there.
 */
import { Check, Lock, Search, TriangleAlert } from "lucide-react";
import { useState, type Ref } from "react";
import { Checkbox } from "../../kit/fields/Checkbox.tsx";
import { TextInput } from "../../kit/fields/TextInput.tsx";
import { KeyHint } from "../../kit/signs/KeyHint.tsx";
import { Pill } from "../../kit/signs/Pill.tsx";
import { findSettings, settingsIndex, type SettingsTabId } from "./settings-index.ts";

interface SettingsHeaderBarProps {
  developerAdvancedEnabled: boolean;
  onToggleDeveloperAdvanced: (isOn: boolean) => void;
  /** Of the last change since the panel was opened. */
  autoSavedAt?: number;
  /** Why that change will not outlast the studio. */
  saveError?: string;
  onJumpToTab: (tab: SettingsTabId) => void;
  searchField: Ref<HTMLInputElement>;
}

/**
 * Counted once when the module loads, over the whole index and not over the tabs shown. With 9
 * primary entries among 12, the placeholder reads "Search 9+3 settings".
 */
const primaryCount = settingsIndex.filter(({ group }) => group === "primary").length;
const placeholder = `Search ${primaryCount}+${settingsIndex.length - primaryCount} settings (e.g. Oriwen, Vault, Gemini, MCP)...`;
/**
 * Matches platforms such as "MacIntel" and "iPhone". It decides the hint alone: the panel takes
 * both Ctrl and the Command key.
 */
const searchKeys = /Mac|iP/.test(navigator.platform) ? "⌘ K" : "Ctrl K";

/** Why a tab was found that isn't called so. */
function foundWord(text: string, label: string, keywords: readonly string[]): string | undefined {
  // The typed text and the label are lowered, the keywords are not, so a keyword has to be in
  // lower case in the index to be matched here.
  const wanted = text.trim().toLowerCase();
  // A label that holds the text explains itself and gets no word. Otherwise the first fitting
  // keyword is shown: "mc" under a label without it would show "mcp", if that is among its
  // keywords.
  return label.toLowerCase().includes(wanted) ? undefined : keywords.find((word) => word.includes(wanted));
}

export function SettingsHeaderBar(props: SettingsHeaderBarProps) {
  const { developerAdvancedEnabled, onToggleDeveloperAdvanced, autoSavedAt, saveError, onJumpToTab, searchField } = props;
  const [text, setText] = useState("");
  const hits = findSettings(text, developerAdvancedEnabled);

  function jump(tab: SettingsTabId) {
    // The search is over once a tab is chosen. With the text left in place, its hits would go on
    // covering the tab just opened.
    setText("");
    onJumpToTab(tab);
  }

  return (
    <header className="flex shrink-0 flex-wrap items-center gap-x-3 gap-y-1 border-b border-line px-4 py-2">
      <div className="relative min-w-40 flex-1 [&_input]:text-ellipsis">
        <TextInput
          ref={searchField}
          type="search"
          icon={Search}
          aria-label="Search the settings"
          placeholder={placeholder}
          value={text}
          onChange={setText}
          onKeyDown={(event) => {
            // Enter takes the first hit, the same as a click on the top row; without hits it does
            // nothing.
            if (event.key === "Enter" && hits[0]) jump(hits[0].tabId);
            // Escape has two stages: with text in the field it empties the search, and with an
            // empty field it passes on untouched to whatever listens further out.
            if (event.key !== "Escape" || !text) return;
            // Without this, the same key press would also reach outer handlers while it was meant
            // for the search.
            event.stopPropagation();
            setText("");
          }}
        />
        {!text && (
          // The keys mean this field only while the focus is in the settings.
          <span className="pointer-events-none absolute inset-y-1 right-2 hidden items-center bg-window pl-2 @2xl:group-focus-within/settings:flex">
            <KeyHint keys={searchKeys} />
          </span>
        )}
        {text.trim() && hits.length === 0 && (
          <output className="absolute inset-x-0 top-full z-2 mt-1 rounded-control border border-line-strong bg-raised px-3 py-2 text-soft shadow-menu">
            Nothing found.
          </output>
        )}
        {hits.length > 0 && (
          <ul
            aria-label="Settings found"
            className="absolute inset-x-0 top-full z-2 mt-1 animate-float rounded-control border border-line-strong bg-raised p-1 shadow-menu"
          >
            {hits.map(({ tabId, label, group, keywords }) => (
              <li key={tabId}>
                <button
                  type="button"
                  onClick={() => jump(tabId)}
                  className="flex min-h-row w-full items-center gap-2 rounded-inner px-2 text-left hover:bg-strong/8"
                >
                  <span>{label}</span>
                  <span className="min-w-0 flex-1 truncate text-soft">{foundWord(text, label, keywords)}</span>
                  <span className="caps">{group}</span>
                </button>
              </li>
            ))}
          </ul>
        )}
      </div>
      <output title={saveError}>
        {saveError ? (
          <Pill tone="failed" icon={TriangleAlert}>Not saved</Pill>
        ) : (
          <Pill tone={autoSavedAt ? "done" : "neutral"} icon={autoSavedAt ? undefined : Check}>
            {autoSavedAt ? "✓ Auto-Saved" : "Instant Auto-Save"}
          </Pill>
        )}
      </output>
      <Checkbox label="Developer & Advanced" isChecked={developerAdvancedEnabled} onChange={onToggleDeveloperAdvanced} />
      <span className="hidden items-center gap-1.5 text-soft @4xl:flex">
        <Lock aria-hidden className="size-3.5" />
        Local-First Encrypted
      </span>
      {saveError && <p className="basis-full text-failed">{saveError}</p>}
    </header>
  );
}
