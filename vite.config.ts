import { fileURLToPath } from 'node:url';
import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';

// `vite build` makes the client for the phones; `vite build --mode practice` makes the one that the browser tests drive.
export default defineConfig(({ mode }) => ({
  root: 'src',
  envDir: '..',
  base: './',
  publicDir: false,
  plugins: [react()],
  build: {
    target: 'chrome89',
    // One style sheet with the first load: a page whose own sheet failed to load would be shown without it at a retry.
    cssCodeSplit: false,
    // A translation catalogue is loaded whole, and only by those who have chosen its language.
    chunkSizeWarningLimit: 1000,
    outDir: mode === 'practice' ? '../dist-practice' : '../dist',
    emptyOutDir: true,
    rollupOptions: { input: fileURLToPath(new URL('src/index-mobile.html', import.meta.url)) },
  },
}));
