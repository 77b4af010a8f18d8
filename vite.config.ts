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
    outDir: mode === 'practice' ? '../dist-practice' : '../dist',
    emptyOutDir: true,
    rollupOptions: { input: 'src/index-mobile.html' },
  },
}));
