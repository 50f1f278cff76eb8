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

    /** From this Android on the system's bars lie over the app. */
    private static final int BARS_LIE_OVER_APPS = 35;
    /** From this version on a web view tells its page how much of it they cover. */
    private static final int TELLS_ITS_PAGE = 140;

    @Override
    protected void load() {
        // An app that comes back from the list of recent ones is handed the link or notice that has once started it.
        if ((getIntent().getFlags() & Intent.FLAG_ACTIVITY_LAUNCHED_FROM_HISTORY) != 0) {
            getIntent().setData(null);
            getIntent().replaceExtras((Bundle) null);
        }
        super.load();
        if (Build.VERSION.SDK_INT >= BARS_LIE_OVER_APPS && webViewVersion() < TELLS_ITS_PAGE) {
            keepClearOfBars(findViewById(android.R.id.content));
        }
    }

    private static int webViewVersion() {
        PackageInfo webView = WebView.getCurrentWebViewPackage();
        return webView == null ? 0 : Integer.parseInt(webView.versionName.replaceAll("\\D.*", ""));
    }

    private void keepClearOfBars(View content) {
        ViewCompat.setOnApplyWindowInsetsListener(content, (view, all) -> {
            Insets covered = all.getInsets(
                WindowInsetsCompat.Type.systemBars() | WindowInsetsCompat.Type.displayCutout() | WindowInsetsCompat.Type.ime()
            );
            view.setPadding(covered.left, covered.top, covered.right, covered.bottom);
            return WindowInsetsCompat.CONSUMED;
        });
        // The ground of the status bar is the one that its text was chosen for.
        content.getViewTreeObserver().addOnPreDrawListener(() -> {
            boolean hasDarkText = WindowCompat.getInsetsController(getWindow(), content).isAppearanceLightStatusBars();
            content.setBackgroundColor(Color.parseColor(hasDarkText ? "#F8F8F8" : "#0F1015"));
            return true;
        });
    }
}
