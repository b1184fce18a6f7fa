/** What the build says of those who publish the app. A line without its text is left out. */
export const maker = {
  copyright: import.meta.env.VITE_COPYRIGHT,
  name: import.meta.env.VITE_MAKER,
  filingNumber: import.meta.env.VITE_FILING_NUMBER,
  filingRegister: import.meta.env.VITE_FILING_REGISTER,
  supportEmail: import.meta.env.VITE_SUPPORT_EMAIL,
} as const;
