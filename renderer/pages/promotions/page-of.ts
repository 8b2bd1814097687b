/** One page of a list that is held whole. A page past the end gives the last one. */
export function pageOf<Item>(all: readonly Item[], wantedPage: number, pageSize: number) {
  const totalPages = Math.max(1, Math.ceil(all.length / pageSize));
  const page = Math.min(wantedPage, totalPages);
  const firstIndex = (page - 1) * pageSize;
  return { items: all.slice(firstIndex, firstIndex + pageSize), firstIndex, page, totalPages };
}
