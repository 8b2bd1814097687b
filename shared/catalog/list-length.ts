/** How many products a list without pages has at most. Whoever shows it says when there are more. */
export const longestProductList = (searchedText: string | undefined): number => (searchedText ? 50 : 500);
