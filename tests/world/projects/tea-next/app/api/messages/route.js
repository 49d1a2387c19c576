/**
 * Accepts a form with a question, and answers 422 if that is missing or empty.
 */
export async function POST(request) {
  const message = await request.formData();
  return message.get("question") ? Response.json({ ok: true }) : new Response("Ask something.", { status: 422 });
}
