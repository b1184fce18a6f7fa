export const AppLayout = {
  bookColumns(width: number): number {
    return Math.min(12, Math.max(3, Math.ceil((width + 12) / 172)));
  },
};
