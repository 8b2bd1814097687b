// The accounts of the training profile, which its sign-in page shows to everybody. They do not exist in production.
export const trainingPassword = "Velourine5830!";

export const trainingRoles = ["cashier", "supervisor", "trainer"] as const;

export const trainingAccounts = {
  cashier: { username: "caissier", pin: "4826" },
  supervisor: { username: "superviseur", pin: "5862" },
  trainer: { username: "formateur", pin: "9374" },
} as const;
