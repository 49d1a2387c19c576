// @vitest-environment happy-dom
import { strToU8, zipSync } from "fflate";
import { expect, it } from "vitest";
import { readAllOfficeText, readOfficeText } from "./office-text.ts";

// The tab inside w:pPr sets a tab stop, so none may come before "Due". The cell with two
// paragraphs must stay on one line: its "Blue\nmug\n" is folded to "Blue mug", and the tab after
// the row's last cell is trimmed.
it("reads a letter with its tables", () => {
  const file = pack({
    "word/document.xml": `<w:document xmlns:w="w"><w:body>
      <w:p><w:pPr><w:tabs><w:tab/></w:tabs></w:pPr><w:r><w:t>Due </w:t></w:r><w:r><w:t>3 October</w:t></w:r></w:p>
      <w:tbl><w:tr><w:tc><w:p><w:r><w:t>Blue</w:t></w:r></w:p><w:p><w:r><w:t>mug</w:t></w:r></w:p></w:tc><w:tc><w:p><w:r><w:t>14.50</w:t></w:r></w:p></w:tc></w:tr></w:tbl>
    </w:body></w:document>`,
  });
  expect(readOfficeText(file)).toBe("Due 3 October\nBlue mug\t14.50");
});

// Style 0 is format 164, whose "Yen" in quotes must not pass for a year, so 14.5 stays a number;
// styles 1 and 2 are days. The xf in cellStyleXfs must not count, or each s would point one style
// too early. C1 is missing and must leave an empty cell, so that "very new" keeps column D.
it("reads the sheets that can be seen, with days as days and each cell in its column", () => {
  const file = pack({
    "xl/workbook.xml": `<workbook xmlns:r="r"><sheets><sheet name="Prices" r:id="a"/><sheet name="Old" state="hidden" r:id="b"/></sheets></workbook>`,
    "xl/_rels/workbook.xml.rels": `<Relationships><Relationship Id="a" Target="/xl/worksheets/s1.xml"/><Relationship Id="b" Target="worksheets/s2.xml"/></Relationships>`,
    "xl/sharedStrings.xml": `<sst><si><t>Mug</t></si><si><r><t>very </t></r><r><t>new</t></r></si></sst>`,
    "xl/styles.xml": `<styleSheet><numFmts><numFmt numFmtId="164" formatCode="&quot;Yen&quot; 0 [$€-407]"/><numFmt numFmtId="165" formatCode="dd.mm.yy hh:mm"/></numFmts>
      <cellStyleXfs><xf numFmtId="14"/></cellStyleXfs><cellXfs><xf numFmtId="164"/><xf numFmtId="14"/><xf numFmtId="165"/></cellXfs></styleSheet>`,
    "xl/worksheets/s1.xml": `<worksheet><sheetData>
      <row><c r="A1" t="s"><v>0</v></c><c r="B1" s="0"><v>14.5</v></c><c r="D1" t="s"><v>1</v></c></row>
      <row><c r="A2" s="1"><v>46298</v></c><c r="B2" s="2"><v>46298.60416666667</v></c><c r="C2" t="b"><v>1</v></c></row></sheetData></worksheet>`,
    "xl/worksheets/s2.xml": `<worksheet><sheetData><row><c><v>1</v></c></row></sheetData></worksheet>`,
  });
  // 46298 days after 30 December 1899 is 3 October 2026, and 0.60416666667 of a day is 14.5 hours,
  // so 14:30.
  expect(readOfficeText(file)).toBe('[Sheet "Prices"]\nMug\t14.5\t\tvery new\n2026-10-03\t2026-10-03 14:30\tTRUE');
  // The cell of the hidden sheet names no place, so it falls into the first column.
  expect(readAllOfficeText(file)).toContain('TRUE\n[Beside that, or hidden]\n[Sheet "Old"]\n1');
});

it("reads what LibreOffice writes", () => {
  const file = (body: string) => pack({ "content.xml": `<office:document-content xmlns:office="o" xmlns:text="t" xmlns:table="b"><office:body>${body}</office:body></office:document-content>` });
  // Deleted paragraphs lie in tracked-changes and are skipped; a text:s with a count of 2 becomes
  // two blanks.
  expect(readOfficeText(file(`<office:text>
    <text:tracked-changes><text:p>Gone</text:p></text:tracked-changes>
    <text:h>Angebot</text:h>
    <text:p>Käse<text:s text:c="2"/><text:span>&amp; Tee</text:span><text:tab/>5 €</text:p></office:text>`))).toBe("Angebot\nKäse  & Tee\t5 €");
  // The two empty cells in the middle keep their places, which makes three tabs. The 16,380 at the
  // end are held to 100 and trimmed away, and the 1,048,575 empty rows are read as one.
  expect(readOfficeText(file(`<office:spreadsheet><table:table table:name="Preise">
    <table:table-row><table:table-cell><text:p>Tee</text:p></table:table-cell><table:table-cell table:number-columns-repeated="2"/><table:table-cell><text:p>12,50 €</text:p></table:table-cell><table:table-cell table:number-columns-repeated="16380"/></table:table-row>
    <table:table-row table:number-rows-repeated="1048575"><table:table-cell table:number-columns-repeated="16384"/></table:table-row></table:table></office:spreadsheet>`))).toBe('[Sheet "Preise"]\nTee\t\t\t12,50 €');
});

// The filter wants nothing from the first archive. The second is cut after 20 bytes, so unzipSync
// throws, and the catch in unpack turns that into no parts.
it("finds no words in other archives, and none in broken ones", () => {
  const archive = pack({ "readme.txt": "Hello" });
  expect([readOfficeText(archive), readOfficeText(archive.slice(0, 20))]).toEqual(["", ""]);
});

function pack(files: Record<string, string>): Uint8Array {
  return zipSync(Object.fromEntries(Object.entries(files).map(([name, text]) => [name, strToU8(text)])));
}
