import { useAuth } from "../../../shell/contexts/auth.tsx";
import { errorMessageIfAny } from "../../../shell/errors.ts";
import { useLatest } from "../../../shell/hooks/use-latest.ts";
import { listServiceSections, listServices } from "./services-client.ts";

/** A section's id; null for the services without a section; undefined for all services. */
export type SectionFilter = string | null | undefined;

const pageSize = 20;
const typingRestMs = 180;

/** One page of services. Raising `revision` asks again. */
export function useServiceCatalog(
  query: string,
  status: "ALL" | "ACTIVE" | "INACTIVE",
  page: number,
  revision = 0,
  sectionId?: SectionFilter,
) {
  const token = useUnlockedToken();
  const { data, error, isLoading } = useLatest(
    token ? () => listServices({ token, query: query.trim(), status, page, pageSize, sectionId }) : null,
    [token, query, status, page, revision, sectionId],
    { delayMs: typingRestMs },
  );
  // The previous page stays in sight while the next one loads.
  return { result: error ? null : data, loading: isLoading, error: errorMessageIfAny(error) };
}

/** With `activeOnly`, each section counts only its active services. */
export function useServiceSections(activeOnly = false, revision = 0) {
  const token = useUnlockedToken();
  const request = token ? () => listServiceSections({ token, activeOnly }) : null;
  const { data, error, isLoading } = useLatest(request, [token, activeOnly, revision]);
  return { sections: error ? [] : (data ?? []), loading: isLoading, error: errorMessageIfAny(error) };
}

function useUnlockedToken(): string | null {
  const { token, isSessionLocked } = useAuth();
  return isSessionLocked ? null : token;
}
