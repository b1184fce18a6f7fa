/*
 * Builds a sheet with the rows of one day above those of the totals, and hands back the promise of
 * the sheet so that a caller can wait on it.
 */
import { showVunaPanelSheet } from '../layers/panel_sheet.tsx';
import type { ViewContext } from '../view_context.ts';
import type { ChartDay, ChartTotals } from './chart_values.ts';
import { dayRows, dayTitle, type DetailRow, totalRows } from './day_details.ts';
import styles from './day_details_sheet.module.css';

/** The exact numbers of one day, above the totals. */
export function showDayDetails(context: ViewContext, day: ChartDay, totals: ChartTotals): Promise<void> {
  // Texts inside the sheet come from the context the sheet passes in, while its label is made from
  // the context of the caller.
  const build = (sheet: ViewContext) => (
    <div className={styles.details}>
      <h2 data-testid="reading-chart-detail">{dayTitle(sheet, day)}</h2>
      <Rows rows={dayRows(sheet, day)} />
      <h3>{sheet.tr('当前图表总数据', 'Chart totals')}</h3>
      <Rows rows={totalRows(sheet, totals)} />
    </div>
  );
  return showVunaPanelSheet(context, build, { handle: true, label: dayTitle(context, day) });
}

function Rows({ rows }: { readonly rows: readonly DetailRow[] }) {
  return (
    <dl>
      {rows.map(([label, value]) => (
        <div key={label}>
          <dt>{label}</dt>
          <dd>{value}</dd>
        </div>
      ))}
    </dl>
  );
}
