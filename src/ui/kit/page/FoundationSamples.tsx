/*
 * Shows what the components are built on: tones, surface colours and text styles. Each of the
 * three samples turns a list into markup, so a new entry in a list is enough to show it. None of
 * them names a file, so Sample offers no import to copy. The tones come from a list shared with
 * other sample pages.
 */
import { Sample } from "./Sample.tsx";
import { tones } from "./sample-tones.ts";

/**
 * Each pair is the name to show and the class that paints it. The class is written out in full
 * because Tailwind finds classes by reading the source text; one put together as "bg-" plus the
 * name would not be found.
 */
const surfaces = [
  ["window", "bg-window"],
  ["pane", "bg-pane"],
  ["raised", "bg-raised"],
  ["hover", "bg-hover"],
  ["press", "bg-press"],
  ["line", "bg-line"],
  ["line-strong", "bg-line-strong"],
  ["accent", "bg-accent"],
] as const;

/**
 * Each row is the name to show, the classes for the example, and the example itself. The classes
 * go beyond the name where a style is used with a weight or a font.
 */
const texts = [
  ["text-heading", "text-heading font-semibold tracking-tight", "A new section of a page"],
  ["text-title", "text-title font-semibold", "The title of a panel or dialog"],
  ["text-chat", "text-chat", "What is said in the chat, in full sentences that are read at length."],
  ["text-control", "text-control", "Everything else: buttons, rows, notes"],
  ["caps", "caps", "Above a group"],
  ["text-code", "font-mono text-code", "const reply = await agent.ask(question);"],
] as const;

/**
 * All tone tiles share the same classes and differ only in data-tone, so a tile needs no colour of
 * its own.
 */
export function FoundationSamples() {
  return (
    <>
      <Sample name="Tone" use="What a colour says. Everything that has a state takes one of these five, and no other colour.">
        <ul className="grid grid-cols-2 gap-2 tablet:grid-cols-5">
          {tones.map(({ tone, meaning }) => (
            <li key={tone} data-tone={tone} className="rounded-control border border-tone/30 bg-tone/12 px-3 py-2">
              <p className="font-medium text-tone">{tone}</p>
              <p className="text-soft">{meaning}</p>
            </li>
          ))}
        </ul>
      </Sample>
      <Sample name="Surfaces" use="From the window up to what is pressed. Gold marks the active thing, the focus and the one primary button.">
        <ul className="grid grid-cols-4 gap-2 tablet:grid-cols-8">
          {surfaces.map(([name, look]) => (
            <li key={name} className="text-label text-soft">
              <span className={`mb-1 block h-10 rounded-control border border-line ${look}`} />
              {name}
            </li>
          ))}
        </ul>
      </Sample>
      <Sample name="Type" use="Inter for reading, JetBrains Mono for code. text-strong is the default, text-soft goes beside it.">
        <dl className="grid gap-y-2">
          {texts.map(([name, look, text]) => (
            <div key={name} className="grid items-baseline gap-x-4 tablet:grid-cols-[96px_1fr]">
              <dt className="font-mono text-label text-soft">{name}</dt>
              <dd className={look}>{text}</dd>
            </div>
          ))}
        </dl>
      </Sample>
    </>
  );
}
