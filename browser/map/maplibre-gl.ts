/** The map library with its style, which come together or not at all. */
import 'maplibre-gl/dist/maplibre-gl.css';

export * from 'maplibre-gl';
