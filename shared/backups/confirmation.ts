// What the service wants to read before it replaces the shop. The page shows its own language's word and sends this one.
export const restoreConfirmation = "RESTAURER";
export const dataLossConfirmation = "JE COMPRENDS QUE DES DONNÉES RÉCENTES PEUVENT ÊTRE PERDUES";
