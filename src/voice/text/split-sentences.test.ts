/*
 * Pins where cleaned text is cut into sentences, above all where a full stop ends none.
 */
import { expect, it } from "vitest";
import { splitSentences } from "./split-sentences.ts";

// "Jan. 5. It" stays whole because a number of one or two digits may be an ordinal; "120." has
// three, so it ends its sentence.
it.each([
  ["Der 3. Oktober ist frei, z. B. Tests laufen nicht. Dr. Ames weiß es!", ["Der 3. Oktober ist frei, z. B. Tests laufen nicht.", "Dr. Ames weiß es!"]],
  ["完成了。「好！」他说。下一个？", ["完成了。", "「好！」", "他说。", "下一个？"]],
  ["It is the No. 1 shop, as Fig. 2 shows. No. I mean it.", ["It is the No. 1 shop, as Fig. 2 shows.", "No.", "I mean it."]],
  ["Invoice no. 7 is due on Jan. 5. It is 20 € incl. VAT.", ["Invoice no. 7 is due on Jan. 5. It is 20 € incl. VAT."]],
  ["It took 120. <giggle> See \"that.\" Fine", ["It took 120.", "<giggle> See \"that.\"", "Fine"]],
])("cuts %j into %j", (text, sentences) => {
  expect(splitSentences(text)).toEqual(sentences);
});
