/*
 * Greets the visitor and links to the about page.
 */
import Link from "next/link";

export default function Home() {
  return <main><h1>Tea for you</h1><p>New here? <Link href="/about">Who we are</Link></p></main>;
}
