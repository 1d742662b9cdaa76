/** Of the rows that rows.module.css styles, in px. */
export const ROW_HEIGHT = 28;
