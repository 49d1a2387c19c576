import { createContext, useContext } from "react";

interface FieldLink {
  id?: string;
  "aria-describedby"?: string;
  "aria-invalid"?: true;
}

export const FieldContext = createContext<FieldLink>({});

/** What ties a control to the label, hint and error of the `Field` around it. */
export function useFieldLink(): FieldLink {
  return useContext(FieldContext);
}

/** What shows a choice, and opens a list of others. */
export const choiceLook = "flex h-control min-w-0 items-center gap-2 pr-2 pl-2.5 text-left select-none";

/** The frame of everything that text goes into. */
export const fieldLook =
  "rounded-control border border-line-strong bg-window text-field text-strong transition-colors " +
  "hover:border-faint focus:border-accent/70 focus:ring-3 focus:ring-accent/15 focus:outline-hidden " +
  "focus-within:border-accent/70 focus-within:ring-3 focus-within:ring-accent/15 focus-within:outline-hidden " +
  "aria-expanded:border-accent/70 aria-invalid:border-failed disabled:pointer-events-none disabled:opacity-40";
