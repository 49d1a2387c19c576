/*
 * Maps addresses to pages, all inside Layout. Home and the cart come with the first load; the
 * others are fetched when first shown.
 */
import { lazy } from "react";
import { createBrowserRouter } from "react-router";
import { Layout } from "./components/Layout";
import { CartPage } from "./pages/CartPage";
import { Home } from "./pages/Home";

/**
 * React's lazy takes the module's default export, whereas a route's own lazy takes its export
 * named Component.
 */
const About = lazy(() => import("@/pages/About"));

export const router = createBrowserRouter([
  {
    path: "/",
    element: <Layout />,
    children: [
      { index: true, element: <Home /> },
      { path: "cart", element: <CartPage /> },
      {
        path: "products",
        children: [
          { index: true, lazy: () => import("./pages/Products") },
          { path: ":id", lazy: () => import("./pages/ProductDetail") },
        ],
      },
      { path: "about", element: <About /> },
    ],
  },
]);
