/** What a reading keeps for the scripts that come after it, in the agent's own world of a document. */
export interface PageWorld {
  /** The elements of the newest reading, by number. */
  __vyraElementMap?: Map<string, Element>;
  daravorKit?: PageKit;
  /** All that can be used in this document, numbered or not, in the order of the page. */
  daravorUsable?: Element[];
  /** What some of these stand in, which is named like them and tells their state: the entry of a menu around its link. */
  daravorWrappers?: Map<Element, Element>;
  daravorFields?: PageFields;
  /** What the mouse could drag. */
  daravorDraggable?: Element[];
  /** The frames of this document: the way into one is its place in here. */
  daravorFrames?: Element[];
  /** The studio's run that gave the numbers: another one doesn't know them. */
  daravorRun?: string;
  /** The highest number that any run has given here. */
  daravorLastNumber?: number;
  /** An element has its number for as long as it says the same: lists fill one element with ever other entries. */
  daravorNumbers?: WeakMap<Element, { id: string; identity: string; words: readonly RecordWords[] }>;
  daravorRecords?: PageRecords;
  daravorChanges?: PageChanges;
  daravorSight?: PageSight;
  daravorRows?: PageRows;
  /** What was done by mouse and keys, the agent's or the owner's, since the last reading. */
  daravorHands?: { haveFilledIn: boolean; havePressed: boolean; touchedAt: number };
  /** The step's click on a button that sends a form, and the field of it that wasn't filled in as it has to be. */
  daravorHeldBack?: { event: Event; field: HTMLInputElement };
  /** What tells elements of one name apart, by number: the words beside it, and whose words they are. */
  daravorNeighbours?: Map<string, { around: Element; words: string }>;
  /** What stood in an editor around the place of a new text, such as the mail that is answered. */
  daravorKeptText?: WeakMap<Element, { above: string; below: string }>;
  daravorKeptNodes?: WeakMap<Element, { above: ChildNode | null; below: ChildNode | null }>;
  /** Fields that have once hidden what was typed. */
  daravorSecrets?: WeakSet<Element>;
  /** Home-made elements that show no inside: it may be closed to scripts. */
  daravorClosed?: Element[];
  /** The host's: opens the closed ones among these to the scripts of this world. Answers whether there are new ones. */
  daravorOpenParts?(elements: Element[]): Promise<boolean>;
  /** What the step at work has found. */
  daravorTarget?: Element;
}

export interface ElementDescription {
  tagName: string;
  label: string;
  href: string;
}

/** What stands around an element, and in which one. */
export interface RecordWords {
  text: string;
  owner: Element;
}

/** Tells whether an element still belongs to the record that it did. */
interface PageRecords {
  wordsAround(elements: readonly { element: Element; isInRow: boolean }[]): RecordWords[][];
  areOthers(element: Element, before: readonly RecordWords[], now: readonly RecordWords[]): boolean;
}

interface PageChanges {
  /** Whether these words change by themselves, and say nothing about the element. */
  isPassing(owner: Element, element: Element): boolean;
}

interface PageFields {
  /** What a field is called by what is around it: its column, or the frame that it fills; "" for other elements. */
  nameAround(element: Element): string;
  /** What is typed goes there. */
  hasCursor(field: Element): boolean;
  /** What to do about something that lies over the page, such as the calendar of a field; "" for nothing in particular. */
  howToUncover(): string;
}

interface PageSight {
  /** Nothing in it can be seen, as it is now. */
  isHidden(element: Element, style: CSSStyleDeclaration): boolean;
  /** Whether the words that stand in the element itself can be made out. */
  isLegible(element: Element, style: CSSStyleDeclaration): boolean;
}

/** Tells what stands side by side. */
interface PageRows {
  /** The column of each cell in a part; one that isn't after the last begins another row. Null for no rows. */
  cellsIn(element: Element, style: CSSStyleDeclaration): Map<Element, number> | null;
  /** Long lists draw only the rows in view, and reuse those that have left it: only their places tell the order. */
  inOrder<Part extends Node>(list: Element, parts: Iterable<Part>): Iterable<Part>;
  /** One of several short parts that are built alike, such as the messages of a list. */
  isEntry(element: Element, style: CSSStyleDeclaration): boolean;
  /** The row above one, where both have the same columns. */
  rowAbove(row: Element): Element | null;
}

/** What all scripts of a reading need. */
export interface PageKit {
  /** Where an element lies; measured once while the page is being read, and nothing moves. */
  boxOf(element: Element): DOMRect;
  /** In one line, at most 80 characters. */
  tidy(text: string | null | undefined): string;
  /** Also from a closed part of the page into what holds it. */
  parentOf(node: Node): Node | null;
  contains(around: Element, node: Node | null): boolean;
  kindOf(element: Element): string;
  describe(element: Element): ElementDescription;
  /** Whether its font draws signs instead of the letters. */
  isSign(element: Element): boolean;
  /** Whether there is room between two texts that follow each other. */
  areApart(one: Text, other: Text): boolean;
  /** A password or a one-time code, also while the field shows it. */
  isSecret(element: Element): boolean;
  /** A text without what changes by itself, such as times. */
  withoutPassing(text: string): string;
  /** The words of an element that don't change by themselves. */
  lastingWords(element: Element): string;
  /** What lies over the middle of what can be seen of an element; null when nothing does. */
  coverOf(element: Element): Element | null;
  /** Tells the page that a script has filled in a field. */
  reportFilledIn(field: Element): void;
}
