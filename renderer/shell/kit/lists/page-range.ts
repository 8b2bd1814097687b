interface Paging {
  page: number;
  pageSize: number;
  total: number;
}

/** What "1-20 sur 45" and "Page 1 / 3" say; an empty list has one empty page. */
export function pageRange({ page, pageSize, total }: Paging) {
  return {
    from: total === 0 ? 0 : (page - 1) * pageSize + 1,
    to: Math.min(page * pageSize, total),
    totalPages: Math.max(1, Math.ceil(total / pageSize)),
  };
}
