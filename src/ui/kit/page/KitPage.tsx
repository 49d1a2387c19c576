/*
 * Puts the whole kit on one page: a list of links at the side, or on top on small screens, and all
 * the samples below each other. One list of sections builds both the links and the content, so
 * they can't drift apart. The current section comes from a hook and only marks its link; nothing
 * is hidden or shown by it.
 */
import type { ComponentType } from "react";
import { ButtonSamples } from "./ButtonSamples.tsx";
import { FieldSamples } from "./FieldSamples.tsx";
import { FoundationSamples } from "./FoundationSamples.tsx";
import { LayoutSamples } from "./LayoutSamples.tsx";
import { OverlaySamples } from "./OverlaySamples.tsx";
import { SignSamples } from "./SignSamples.tsx";
import { useCurrentSection } from "./use-current-section.ts";

/**
 * The id has to be unique, because it is the React key, the link's target and the section's
 * anchor. "signs" gives the link "#signs", the section id "signs" and the heading id
 * "signs-title". Samples has a capital letter because JSX would take a lower-case name for an HTML
 * tag.
 */
const sections: { id: string; title: string; Samples: ComponentType }[] = [
  { id: "tokens", title: "Colour and type", Samples: FoundationSamples },
  { id: "buttons", title: "Buttons", Samples: ButtonSamples },
  { id: "signs", title: "Signs", Samples: SignSamples },
  { id: "fields", title: "Fields", Samples: FieldSamples },
  { id: "layout", title: "Cards and panes", Samples: LayoutSamples },
  { id: "overlays", title: "Overlays", Samples: OverlaySamples },
];

export function KitPage() {
  // Compared with each id below. "|| undefined" removes aria-current from the other links: React
  // would write false out as "false", and the aria-[current] styles ask only whether the attribute
  // is there.
  const current = useCurrentSection();
  return (
    <div className="flex h-dvh max-tablet:flex-col">
      <nav
        aria-label="Sections"
        className="flex shrink-0 scrollbar-none gap-0.5 overflow-x-auto border-line bg-pane p-2 max-tablet:border-b tablet:w-48 tablet:flex-col tablet:border-r"
      >
        <h1 className="flex h-row items-center gap-2 px-2 font-semibold tablet:mb-2">
          <span aria-hidden className="text-accent">
            ✦
          </span>
          Kit
        </h1>
        {sections.map(({ id, title }) => (
          <a
            key={id}
            href={`#${id}`}
            aria-current={id === current || undefined}
            className="flex h-row items-center rounded-control px-2 whitespace-nowrap text-soft transition-colors hover:bg-hover hover:text-strong aria-[current]:bg-hover aria-[current]:text-accent"
          >
            {title}
          </a>
        ))}
      </nav>
      <main className="min-h-0 flex-1 overflow-auto scroll-smooth">
        <div className="mx-auto max-w-[1040px] px-4 pb-24 tablet:px-8">
          <p className="max-w-[60ch] pt-10 text-chat text-soft">
            The parts that every screen of the studio is made of. Screens put them together and name tones, never colours.
            Point at a part to copy its import.
          </p>
          {sections.map(({ id, title, Samples }) => (
            <section key={id} id={id} aria-labelledby={`${id}-title`} className="pt-10">
              <h2 id={`${id}-title`} className="mb-3 text-heading font-semibold tracking-tight">
                {title}
              </h2>
              <Samples />
            </section>
          ))}
        </div>
      </main>
    </div>
  );
}
