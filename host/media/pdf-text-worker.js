const { parentPort, workerData } = require("node:worker_threads");

/** In letters' heights. Between words, it is a quarter, and hardly more where they fill a line. */
const gapOfCells = 0.95;

/** With a tab between the cells of a table. */
function wordsOf(items) {
  let size = 0;
  return items.map(({ str, width, height, hasEOL }) => {
    size = height || size;
    return (str === " " && width > size * gapOfCells ? "\t" : str) + (hasEOL ? "\n" : "");
  }).join("");
}

(async () => {
  const { content, longestText, library, characterMaps } = workerData;
  const { getDocument } = await import(library);
  const pdf = await getDocument({
    data: new Uint8Array(content), verbosity: 0, isEvalSupported: false, cMapUrl: characterMaps, cMapPacked: true,
  }).promise;
  let text = "";
  for (let number = 1; number <= pdf.numPages && text.length < longestText; number++) {
    const page = await pdf.getPage(number);
    const { items } = await page.getTextContent();
    text += `${wordsOf(items)}\n\n`;
    page.cleanup();
  }
  parentPort.postMessage(text.trim().slice(0, longestText));
})();
