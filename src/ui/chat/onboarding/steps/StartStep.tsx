/*
 * Draws one button for each place where work can begin and, on a click, hands its experience id to
 * the caller. It keeps no state, and what follows the choice is up to onStart.
 */
import { ChevronRight, MessageCircle, PanelRight } from "lucide-react";

/**
 * The order here is the order on screen. The experience is both the React key and the value for
 * onStart, which takes any string, so the type checker won't notice an id that the caller doesn't
 * know.
 */
const places = [
  { experience: "chat", icon: MessageCircle, title: "In the chat", text: "Say in one sentence what you want done." },
  { experience: "coop_browser", icon: PanelRight, title: "With the browser beside it", text: "Watch each page being worked on, and take over at any time." },
] as const;

/** Choosing is the last step: the studio opens at once. */
export function StartStep({ onStart }: { onStart: (experience: string) => void }) {
  return (
    <div className="flex flex-col gap-2">
      {places.map(({ experience, icon: Icon, title, text }) => (
        <button
          key={experience}
          type="button"
          data-first
          onClick={() => onStart(experience)}
          className="flex items-center gap-3 rounded-control border border-line bg-raised p-4 text-left transition-colors hover:border-line-strong hover:bg-hover"
        >
          <Icon aria-hidden className="text-accent" />
          <span className="min-w-0 flex-1">
            <span className="block font-medium">{title}</span>
            <span className="block text-soft">{text}</span>
          </span>
          <ChevronRight aria-hidden className="text-soft" />
        </button>
      ))}
    </div>
  );
}
