/** The application's sign in the colour of the text around it, its letter cut out. */
export const Logo = ({ className }: { className: string }) => (
  <svg className={className} viewBox="0 0 64 64" aria-hidden="true">
    <path
      fill="currentColor"
      fillRule="evenodd"
      d="M18 0h28a18 18 0 0 1 18 18v28a18 18 0 0 1-18 18H18A18 18 0 0 1 0 46V18A18 18 0 0 1 18 0zm0 19h28v7L29.5 39H46v7H18v-7l16.5-13H18z"
    />
  </svg>
);
