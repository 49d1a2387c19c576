"use client";
import { useState } from "react";

export default function Contact() {
  const [told, setTold] = useState("");
  const send = async (event) => {
    event.preventDefault();
    // The field names in the form become the keys that the messages route reads. The form is taken
    // from the event before the wait, as currentTarget is cleared once the event is over.
    const answer = await fetch("/api/messages", { method: "POST", body: new FormData(event.currentTarget) });
    setTold(answer.ok ? "Thank you." : "That didn't work.");
  };
  return (
    <main>
      <h1>Contact</h1>
      <form onSubmit={send}><input name="mail" type="email" required placeholder="Mail" /><textarea name="question" required /><button>Send</button></form>
      <p>{told}</p>
    </main>
  );
}
