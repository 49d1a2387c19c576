const { parentPort, workerData } = require("node:worker_threads");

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
    text += `${items.map(({ str, hasEOL }) => str + (hasEOL ? "\n" : "")).join("")}\n\n`;
    page.cleanup();
  }
  parentPort.postMessage(text.trim().slice(0, longestText));
})();
