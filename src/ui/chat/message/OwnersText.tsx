import { useState } from "react";
import { firstCharacters } from "#common/text/first-characters.ts";
import { Button } from "../../kit/controls/Button.tsx";

const mostLines = 24;
const mostCharacters = 2400;
/** So much more is shown at once rather than hidden behind a button. */
const notWorthHiding = 400;

/** What the owner wrote. A log that he pasted must not push the reply to it out of sight. */
export function OwnersText({ text }: { text: string }) {
  const [isWhole, setIsWhole] = useState(false);
  const beginning = firstCharacters(text.split("\n", mostLines).join("\n"), mostCharacters);
  const isLong = text.length > beginning.length + notWorthHiding;
  // What he asks often stands below what he has pasted.
  const [, question = ""] = /\n\s*\n(.{1,300})\s*$/.exec(text.slice(-notWorthHiding)) ?? [];
  return (
    <div className="max-w-[75%] shrink-0 rounded-dialog border border-line bg-raised px-3.5 py-2 text-chat max-tablet:max-w-[88%]">
      <p dir="auto" className="wrap-anywhere whitespace-pre-wrap">
        {isLong && !isWhole ? `${beginning}…${question && `\n\n${question}`}` : text}
      </p>
      {isLong && (
        <Button size="small" kind="quiet" aria-expanded={isWhole} className="-ml-2" onClick={() => setIsWhole(!isWhole)}>
          {isWhole ? "Show less" : "Show all"}
        </Button>
      )}
    </div>
  );
}
