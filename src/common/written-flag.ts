import { z } from "zod";

/** On or off, which models also write as a word: "True", "yes", "off". */
export const writtenFlag = z.union([z.boolean(), z.stringbool()]);
