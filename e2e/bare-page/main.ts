/** An empty page of the phone framework, shown as the app shows its pages. The bench compares the login page with it. */
import { IonApp, IonContent, IonicVue, IonNav } from '@ionic/vue'
import '@ionic/vue/css/core.css'
import '@ionic/vue/css/normalize.css'
import '@ionic/vue/css/structure.css'
import '@ionic/vue/css/typography.css'
import { createApp, defineComponent, h } from 'vue'

const page = defineComponent(
  () => () =>
    h(
      'div',
      { class: 'ion-page' },
      h(IonContent, () => 'Nothing else.'),
    ),
)

createApp(defineComponent(() => () => h(IonApp, () => h(IonNav, { root: page }))))
  .use(IonicVue, { mode: 'md', animated: false })
  .mount('#app')
