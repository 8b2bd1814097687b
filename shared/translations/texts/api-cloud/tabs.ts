/*
 * Names the API Cloud tabs. The four keys besides aria are the same as those of
 * workspace.sections, which words them at greater length.
 */
import type { TextTree } from "../../text.ts";

export const tabs = {
  aria: ["Sections API Cloud", "Cloud API sections", "Secções da API Cloud"],
  overview: ["Vue d’ensemble", "Overview", "Visão geral"],
  configuration: ["Connexion", "Connection", "Ligação"],
  modules: ["Modules", "Modules", "Módulos"],
  activity: ["Entrées & sorties", "Sent & received", "Entradas e saídas"],
} as const satisfies TextTree;
