import { IonicVue, mdTransitionAnimation } from '@ionic/vue'
import '@ionic/vue/css/core.css'
import '@ionic/vue/css/normalize.css'
import '@ionic/vue/css/structure.css'
import '@ionic/vue/css/typography.css'
import './shell/theme.css'
import './shell/controls.css'
import './shell/lists.css'
import { createApp } from 'vue'
import { createServices, servicesKey } from './services'
import App from './shell/app.vue'
import { forwardClientReports } from './shell/client-reports'
// The pages that everybody sees first come with this script.
import './shell/pages/login.vue'
import './shell/pages/start.vue'

const services = createServices()
const wantsLessMotion = matchMedia('(prefers-reduced-motion: reduce)').matches

if (import.meta.env.VITE_CLIENT_REPORTS) forwardClientReports(services.config.webServerBaseUrl)

createApp(App)
  .use(IonicVue, {
    mode: 'md',
    swipeBackEnabled: false,
    rippleEffect: false,
    animated: !wantsLessMotion,
    // Otherwise the framework would fetch it with the first page that opens.
    navAnimation: mdTransitionAnimation,
  })
  .provide(servicesKey, services)
  .mount('#app')
