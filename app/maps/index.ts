/** Shows a chart as a map. The map library is loaded when it opens. */
export { sheetsOf } from './employees-report'
export { default as StatisticsMap } from './statistics-map.vue'
