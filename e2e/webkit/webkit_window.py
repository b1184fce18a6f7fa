# A window of WebKitGTK that keeps what its pages store: python3 webkit_window.py FOLDER [FEATURE …]
import sys

import gi

gi.require_version('Gtk', '3.0')
gi.require_version('WebKit2', '4.1')
from gi.repository import Gtk, WebKit2

folder, *features = sys.argv[1:]
manager = WebKit2.WebsiteDataManager(base_data_directory=folder, base_cache_directory=folder)
context = WebKit2.WebContext(website_data_manager=manager)
context.set_automation_allowed(True)
context.set_preferred_languages(['en-US'])
view = WebKit2.WebView(web_context=context, is_controlled_by_automation=True)

known = WebKit2.Settings.get_all_features()
for feature in map(known.get, range(known.get_length())):
    if feature.get_identifier() in features:
        view.get_settings().set_feature_enabled(feature, True)


def started(_, session):
    session.set_application_info(WebKit2.ApplicationInfo())
    session.connect('create-web-view', lambda _: view)


view.connect('close', Gtk.main_quit)
context.connect('automation-started', started)
window = Gtk.Window(default_width=390, default_height=844)
window.add(view)
window.show_all()
view.load_uri('about:blank')
Gtk.main()
