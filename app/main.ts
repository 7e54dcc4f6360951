import { IonicVue } from '@ionic/vue'
import '@ionic/vue/css/core.css'
import '@ionic/vue/css/normalize.css'
import '@ionic/vue/css/structure.css'
import '@ionic/vue/css/typography.css'
import './shell/theme.css'
import { createApp } from 'vue'
import { createServices, servicesKey } from './services'
import App from './shell/app.vue'
import { forwardClientReports } from './shell/client-reports'

const services = createServices()
const wantsLessMotion = matchMedia('(prefers-reduced-motion: reduce)').matches

if (import.meta.env.VITE_CLIENT_REPORTS) forwardClientReports(services.config.webServerBaseUrl)

createApp(App)
  .use(IonicVue, { mode: 'md', swipeBackEnabled: false, rippleEffect: false, animated: !wantsLessMotion })
  .provide(servicesKey, services)
  .mount('#app')
