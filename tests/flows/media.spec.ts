/*
 * Sends a picture and a PDF with one message, lets the first try fail, and restarts the studio
 * before trying again. The second request must then carry the same files as the first, and both
 * must still open from their message. The test files are built here in memory, small enough to
 * read but with the picture padded out.
 */
import { attachments, composer, messages } from "./chat-screen.ts";
import { expect, test } from "./studio-with-model.ts";

/**
 * A picture of one pixel, which gives the width checked at the end.
 */
const pixel = Buffer.from("iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNkYPhfDwAChwGA60e6kgAAAABJRU5ErkJggg==", "base64");
/** Larger than what a chat keeps with its messages; no program minds what follows a picture's end. */
const picture = Buffer.concat([pixel, Buffer.alloc(200_000)]);
/**
 * A PDF of one page whose only text is "Assam tea". Finding these words in a request or a dialog
 * shows that the file was really read.
 */
const report = `%PDF-1.4
1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj
2 0 obj<</Type/Pages/Kids[3 0 R]/Count 1>>endobj
3 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 200]/Contents 4 0 R/Resources<</Font<</F1 5 0 R>>>>>>endobj
4 0 obj<</Length 42>>stream
BT /F1 24 Tf 20 100 Td (Assam tea) Tj ET
endstream endobj
5 0 obj<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>endobj
trailer<</Root 1 0 R>>`;

test("files go to the model, stay with their message and open again after a restart", async ({ page, studio, model }) => {
  // The refused key makes the first request fail after it has been sent, so both requests are
  // there to compare.
  model.fail(401, "Incorrect API key provided.").say("Both are fine.");
  await studio.open(page);
  await composer(page).fill("What are these?");
  await attachments(page).setInputFiles([
    { name: "leaf.png", mimeType: "image/png", buffer: picture },
    { name: "report.pdf", mimeType: "application/pdf", buffer: Buffer.from(report) },
  ]);
  await expect(page.getByRole("button", { name: "Remove attachment" })).toHaveCount(2);
  await composer(page).press("Enter");
  await expect(messages(page).getByRole("button", { name: "Try again" })).toBeVisible();
  // Restarting the studio and reloading the page clear what either held in memory, so the files
  // must come from storage.
  await studio.restart();
  await page.reload();
  await messages(page).getByRole("button", { name: "Try again" }).click();
  await expect(messages(page).getByText("Both are fine.")).toBeVisible();
  // The match runs from the picture's data to the PDF's text, so it covers both files in their
  // order.
  const [first, second] = model.requests.map(({ body }) => /data:image\/png;base64.*Assam tea/.exec(JSON.stringify(body))?.[0]);
  // Without this check, two requests lacking the files would both give undefined and count as
  // equal.
  expect(first).toBeTruthy();
  expect(second).toBe(first);

  await messages(page).getByRole("button", { name: "report.pdf" }).last().click();
  await expect(page.getByRole("dialog").getByText("Assam tea")).toBeVisible();
  await page.keyboard.press("Escape");
  const image = messages(page).getByRole("img", { name: "leaf.png" }).last();
  // A picture that can't be read has a natural width of 0.
  expect(await image.evaluate((element: HTMLImageElement) => element.naturalWidth)).toBe(1);
});
