// What is wrong with a user form: the service refuses with these, the page shows them beside the fields.
export interface UserIssue {
  field: string;
  reason: string;
  limit?: number;
}
