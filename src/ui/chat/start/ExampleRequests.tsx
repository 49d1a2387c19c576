/*
 * Offers requests that suit the bot of the current chat, and writes a clicked one into the
 * composer's draft without sending it. The bot from useChatBot decides the list: general examples,
 * or the bot's own features. A click changes the draft first and then moves the focus to the
 * composer, so the owner can go on typing.
 */
import { Code, NotebookPen, Search, Sparkle, Table2, type LucideIcon } from "lucide-react";
import { cofounderBot, defaultStudioBotId } from "#bots/catalogue/official-bot-catalogue.ts";
import { featuresBeside } from "#bots/manager/bot-features.ts";
import type { BotRecord } from "#bots/manager/bot-records.ts";
import { changeDraft } from "#conversation/session/composer-draft.ts";
import { useChatBot } from "../../frame/use-chat-bot.ts";
import { focusComposer } from "../composer/focus-composer.ts";

interface Example {
  icon: LucideIcon;
  /**
   * Also the React key of its list item, so no two examples shown together may share one.
   */
  title: string;
  request: string;
}

/** Each can be sent as it stands. */
const examples: readonly Example[] = [
  { icon: Search, title: "Compare offers", request: "Find three well rated tree services in Austin, and compare them in a table." },
  { icon: Table2, title: "Collect a list", request: "Find a list of the counties of Texas with their population, and save all of it as a file." },
  { icon: NotebookPen, title: "Note something for later", request: "Remember that my invoices are due after 14 days." },
  { icon: Code, title: "Look through a project", request: "Look through my project, and tell me what to mend first." },
];

/** A specialist does what it was made for. */
function examplesOf(bot: BotRecord | undefined): readonly Example[] {
  // Without a bot, or with one of these two generalists, the fixed examples apply; every other bot
  // is asked for its features.
  if (!bot || bot.id === cofounderBot.id || bot.id === defaultStudioBotId) return examples;
  // At most four are taken. Title and request are the same text here, which is why the button
  // leaves out its second line when the two are equal.
  return featuresBeside(bot).slice(0, 4).map((feature) => ({ icon: Sparkle, title: feature, request: feature }));
}

/** What can be asked for. A click writes it into the text field, where the owner makes it his own. */
export function ExampleRequests() {
  const shown = examplesOf(useChatBot());
  // A specialist without features gives an empty list; no labelled but empty list is left on the
  // page.
  if (shown.length === 0) return null;
  return (
    <ul
      aria-label="What you can ask for"
      className={
        "mx-auto grid max-w-[892px] grid-cols-2 gap-2 px-4 py-2 max-tablet:grid-cols-1 max-tablet:pt-6 [@container_(height<170px)]:hidden " +
        "max-tablet:[@container_(height<480px)]:*:nth-[n+3]:hidden max-tablet:[@container_(height<320px)]:hidden"
      }
    >
      {shown.map(({ icon: Icon, title, request }) => (
        <li key={title}>
          <button
            type="button"
            className="flex size-full items-start gap-2.5 rounded-control border border-line px-3 py-2 text-left transition-colors hover:border-line-strong hover:bg-raised"
            onClick={() => {
              // What the owner has typed is kept: "Hello  " becomes "Hello", a line break and the
              // request. A draft of nothing but blanks is replaced.
              changeDraft(({ text }) => ({ text: text.trim() ? `${text.trimEnd()}\n${request}` : request }));
              focusComposer();
            }}
          >
            <Icon aria-hidden className="mt-0.5 text-soft" />
            <span className="min-w-0">
              <span className="block font-medium">{title}</span>
              {request !== title && <span className="line-clamp-3 text-soft">{request}</span>}
            </span>
          </button>
        </li>
      ))}
    </ul>
  );
}
