/*
 * Keeps the navigation in place while Outlet shows the page of the matching child route.
 */
import { Link, Outlet } from "react-router";

export function Layout() {
  return (
    <>
      <nav>
        <Link to="/">Home</Link> <Link to="/products">Products</Link> <Link to="/cart">Cart</Link> <Link to="/about">About</Link>
      </nav>
      <main>
        <Outlet />
      </main>
    </>
  );
}
