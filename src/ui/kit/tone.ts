/**
 * What a colour says, everywhere in the studio: done, waits for the owner, failed, running, or nothing
 * in particular. Set it as `data-tone`; `text-tone`, `bg-tone/12`, `border-tone/30` then follow it.
 */
export type Tone = "done" | "waiting" | "failed" | "running" | "neutral";
