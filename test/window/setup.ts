// Runs before each test file.
import "../setup.ts";
import { afterAll } from "vitest";
import { closeBrowser } from "./page.ts";

afterAll(closeBrowser);
