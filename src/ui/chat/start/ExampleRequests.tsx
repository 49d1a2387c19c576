import { Code, NotebookPen, Search, Table2, type LucideIcon } from "lucide-react";
import { changeDraft } from "#conversation/session/composer-draft.ts";
import { focusComposer } from "../composer/focus-composer.ts";

/** Each can be sent as it stands. */
const examples: { icon: LucideIcon; title: string; request: string }[] = [
  { icon: Search, title: "Compare offers", request: "Find three well rated tree services in Austin, and compare them in a table." },
  { icon: Table2, title: "Collect a list", request: "Find a list of the counties of Texas with their population, and save all of it as a file." },
  { icon: NotebookPen, title: "Note something for later", request: "Remember that my invoices are due after 14 days." },
  { icon: Code, title: "Look through a project", request: "Look through my project, and tell me what to mend first." },
];

/** What can be asked for. A click writes it into the text field, where the owner makes it his own. */
export function ExampleRequests() {
  return (
    <ul
      aria-label="What you can ask for"
      className={
        "mx-auto grid max-w-[892px] grid-cols-2 gap-2 px-4 py-2 max-tablet:grid-cols-1 max-tablet:pt-6 [@container_(height<170px)]:hidden " +
        "max-tablet:[@container_(height<480px)]:*:nth-[n+3]:hidden max-tablet:[@container_(height<320px)]:hidden"
      }
    >
      {examples.map(({ icon: Icon, title, request }) => (
        <li key={title}>
          <button
            type="button"
            className="flex size-full items-start gap-2.5 rounded-control border border-line px-3 py-2 text-left transition-colors hover:border-line-strong hover:bg-raised"
            onClick={() => {
              changeDraft(({ text }) => ({ text: text.trim() ? `${text.trimEnd()}\n${request}` : request }));
              focusComposer();
            }}
          >
            <Icon aria-hidden className="mt-0.5 text-soft" />
            <span className="min-w-0">
              <span className="block font-medium">{title}</span>
              <span className="line-clamp-3 text-soft">{request}</span>
            </span>
          </button>
        </li>
      ))}
    </ul>
  );
}
