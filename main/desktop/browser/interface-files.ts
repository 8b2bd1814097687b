// Serves the files of the built interface.
import { readFileSync } from "node:fs";
import path from "node:path";
import type { PageResponse } from "./browser-page.ts";

const contentTypes: Record<string, string> = {
  ".html": "text/html; charset=utf-8",
  ".js": "text/javascript; charset=utf-8",
  ".css": "text/css; charset=utf-8",
  ".json": "application/json",
  ".svg": "image/svg+xml",
  ".png": "image/png",
  ".webp": "image/webp",
  ".woff2": "font/woff2",
};

export async function readInterfaceFile(folder: string, address: string): Promise<PageResponse> {
  const { pathname } = new URL(address);
  const file = path.join(folder, pathname === "/" ? "index.html" : decodeURIComponent(pathname));
  if (!file.startsWith(folder + path.sep)) return missing;
  const headers = { "content-type": contentTypes[path.extname(file)] ?? "application/octet-stream" };
  try {
    // Synchronous, because each step of an asynchronous read would wait for the imports of the starting service.
    return { status: 200, headers, body: readFileSync(file) };
  } catch {
    return missing;
  }
}

const missing: PageResponse = { status: 404, headers: { "content-type": "text/plain" }, body: "" };
