import { IonicVue } from '@ionic/vue'
import '@ionic/vue/css/core.css'
import '@ionic/vue/css/normalize.css'
import '@ionic/vue/css/structure.css'
import '@ionic/vue/css/typography.css'
import './shell/theme.css'
import { createApp } from 'vue'
import { createServices, servicesKey } from './services'
import App from './shell/app.vue'

const wantsLessMotion = matchMedia('(prefers-reduced-motion: reduce)').matches

createApp(App)
  .use(IonicVue, { mode: 'md', swipeBackEnabled: false, rippleEffect: false, animated: !wantsLessMotion })
  .provide(servicesKey, createServices())
  .mount('#app')
