/** The PIN of the practice server computer and the password of all its users, unless the environment gives another. */
export const PRACTICE_SECRET = process.env.ZUVI_PRACTICE_SECRET || '246810';
