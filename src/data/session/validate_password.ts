/** What is wrong with a password, if anything. */
export function validatePassword(password: string | undefined = '', english: boolean): string | undefined {
  if (password.length < 8) return english ? 'Use at least 8 characters' : '密码至少 8 位';
  if (/[A-Za-z]/.test(password) && /[0-9]/.test(password)) return undefined;
  return english ? 'Use both letters and numbers' : '密码需同时包含字母和数字';
}
