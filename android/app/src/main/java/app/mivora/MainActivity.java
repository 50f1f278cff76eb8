package app.mivora;

import android.content.Intent;
import android.content.pm.PackageInfo;
import android.graphics.Color;
import android.os.Build;
import android.os.Bundle;
import android.view.View;
import android.webkit.WebView;
import androidx.core.graphics.Insets;
import androidx.core.view.ViewCompat;
import androidx.core.view.WindowCompat;
import androidx.core.view.WindowInsetsCompat;
import com.getcapacitor.BridgeActivity;

public class MainActivity extends BridgeActivity {

    /** From this version on, Android draws the system's bars and the keyboard over apps. */
    private static final int ANDROID_WITH_BARS_OVER_APPS = 35;
    /** From this version on, web views tell their page which parts the bars cover. */
    private static final int WEB_VIEW_WITH_SAFE_AREAS = 140;

    @Override
    protected void load() {
        // An app that is opened from the list of recent apps receives the link or notification again that started it.
        if ((getIntent().getFlags() & Intent.FLAG_ACTIVITY_LAUNCHED_FROM_HISTORY) != 0) {
            getIntent().setData(null);
            getIntent().replaceExtras((Bundle) null);
        }
        super.load();
        if (Build.VERSION.SDK_INT >= ANDROID_WITH_BARS_OVER_APPS) {
            // Not the content view: the keyboard plug-in replaces its listener.
            keepClearOfKeyboardAndBars((View) getBridge().getWebView().getParent());
        }
    }

    private static int getWebViewVersion() {
        PackageInfo webView = WebView.getCurrentWebViewPackage();
        return webView == null ? 0 : Integer.parseInt(webView.versionName.replaceAll("\\D.*", ""));
    }

    /**
     * Moves the content of a view away from the keyboard, as earlier versions of Android do, and from the system's bars
     * if the page can't do that itself.
     */
    private void keepClearOfKeyboardAndBars(View container) {
        int bars = WindowInsetsCompat.Type.systemBars() | WindowInsetsCompat.Type.displayCutout();
        int keyboard = WindowInsetsCompat.Type.ime();
        int avoided = getWebViewVersion() < WEB_VIEW_WITH_SAFE_AREAS ? bars | keyboard : keyboard;
        ViewCompat.setOnApplyWindowInsetsListener(container, (view, insets) -> {
            Insets covered = insets.getInsets(avoided);
            view.setPadding(covered.left, covered.top, covered.right, covered.bottom);
            return insets.inset(covered);
        });
        // The app chooses the colour of the status bar's text. The background must match it.
        container.getViewTreeObserver().addOnPreDrawListener(() -> {
            boolean hasDarkText = WindowCompat.getInsetsController(getWindow(), container).isAppearanceLightStatusBars();
            container.setBackgroundColor(Color.parseColor(hasDarkText ? "#F8F8F8" : "#0F1015"));
            return true;
        });
    }
}
