/** A place of the app as the code has it, without what is only planned. */
export interface Place {
  /** What all its addresses begin with; "" for a folder. */
  path: string;
  /** The address that shows it. */
  route: string;
  title: string;
  zone: string;
  /** That it alone uses. */
  files: string[];
  shared: string[];
  parts: PlacePart[];
}

interface PlacePart {
  path: string;
  route: string;
  title: string;
  files: string[];
}
