/** So many orders are listed whatever their state. Older ones are listed while they are open. */
export const listedPurchases = 500;
