/** What a tool gets hold of beyond the page in front. */
export type Reach =
  /** Programs, scripts and servers of this computer. */
  | "computer"
  /** The files of projects, and the coding programs that write them. */
  | "code"
  | "vault"
  /** What costs or pays: orders, payroll, phone numbers. */
  | "money"
  /** The owner's accounts at other services, through their interfaces. */
  | "services"
  /** His other devices, at home and in the fleet. */
  | "devices"
  | "camera"
  | "bots"
  /** How bots sound and come across. */
  | "voices"
  /** The bots' database. */
  | "records"
  /** Whatever later turns read as known. */
  | "notes"
  /** The plans that later tasks work from. */
  | "plans";

/** What a tool can work with, and that may not be there. */
export type Subject =
  | "page"
  /** One that the model has read: it knows no other's elements. */
  | "pageInView"
  | "severalTabs"
  /** The owner's own Chrome, in front. */
  | "realChrome"
  | "project"
  | "otherProject"
  /** Of the project, or fetched by the agent. */
  | "file"
  | "plan"
  | "severalPlans"
  /** A fact or a site's rule that the owner wanted to be remembered. */
  | "memory"
  /** Those of this chat that no request holds any more. */
  | "earlierMessages"
  /** A sign-in or a key in the vault. */
  | "secret"
  | "game";

interface Behaviour {
  /** "reads": it only looks, plans or talks. Plan mode leaves nothing else. */
  effect: "reads" | "changes";
  reach: Reach | null;
  /** Without it, the tool can do nothing. The model is told of it only while there is one. */
  worksOn?: Subject;
  /** The parameters that may name an address, which the tool opens. */
  opens?: readonly string[];
  /** Somebody outside, who gets what the parameters say. */
  asks?: string;
  /** It works on the project's file that the action names; one that "writes" can make it too. */
  files?: "reads" | "edits" | "writes";
  /** What models call its parameters elsewhere. No rule and no handler gets to see these. */
  otherNames?: Readonly<Record<string, readonly string[]>>;
  /** The parameters without which it can do nothing, each with its other names. */
  needs?: readonly (readonly string[])[];
  /** The same for those that may be empty, as the text of a file. */
  needsEvenEmpty?: readonly (readonly string[])[];
  /** It may take minutes. */
  isLong?: true;
  /** An action names it in `tool`, `action` or `name`; in `type` or `command` the word means something else. */
  isNamedByToolOnly?: true;
}

interface Offered {
  /** The parameters of a typical action. */
  example: Readonly<Record<string, unknown>>;
  /** What it does, as the model is told. */
  guide: string;
  /** For a tool that few tasks need: the model is told only this, and reads the guide once it calls the tool without anything. */
  inShort?: string;
  /** Only for some requests, which `tool-instructions.ts` tells of it: the guide that goes with every one leaves it out. */
  isToldOnDemand?: true;
}

/** Another name for a tool that the model is told of: models know it from elsewhere, or older prompts use it. */
interface OtherName extends Pick<Behaviour, "isNamedByToolOnly"> {
  sameAs: string;
}

interface Waiting {
  /** Why the studio can't do this yet. */
  waitsFor: string;
  /** What can be done meanwhile. */
  instead?: string;
}

/** All that the studio knows of a tool before it runs. Whoever adds one decides what it changes and what it reaches. */
export type ToolFacts = Behaviour & (Offered | Waiting);

export type ToolGroup = Readonly<Record<string, ToolFacts | OtherName>>;

/** The tools of a group that have a handler. */
export type WorkingTool<Group extends ToolGroup> = {
  [Name in keyof Group]: Group[Name] extends Waiting ? never : Name;
}[keyof Group] & string;
